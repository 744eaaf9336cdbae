/** The search box. The store keeps its text and what was found; the text itself stays here while the box is shown. */
import { useEffect, useRef, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { cleanSearchTerm } from '../../core/search-term';
import { getConversationLookup, type WithConversations } from '../../state/conversations';
import { clearSearch, updateSearchTerm } from '../../state/search';
import { MivraIcon, MivraIconButton } from '../icons';
import { isEscape } from './use-window-key';

const MAX_LENGTH = 26;
const SEARCH_DELAY_MS = 50;

interface Props {
  /** Starts a search and puts what it finds into the store. */
  readonly search: (text: string) => void;
}

/** One for the whole window: only the last text is searched for. */
let delayedSearch: ReturnType<typeof setTimeout> | undefined;

export function MivraSearchInput({ search }: Props) {
  const dispatch = useDispatch();
  const [text, setText] = useState('');
  const input = useRef<HTMLInputElement>(null);
  // A box that comes back is empty, and so is what it found.
  useEffect(() => () => void dispatch(clearSearch()), [dispatch]);
  const hasConversations = useSelector(
    (state: WithConversations) => Object.keys(getConversationLookup(state)).length > 0,
  );
  if (!hasConversations) {
    return null;
  }

  function change(typed: string) {
    setText(typed);
    clearTimeout(delayedSearch);
    if (!typed) {
      dispatch(clearSearch());
      return;
    }
    dispatch(updateSearchTerm(typed));
    if (typed.length >= 2 && cleanSearchTerm(typed)) {
      delayedSearch = setTimeout(() => search(typed), SEARCH_DELAY_MS);
    }
  }

  return (
    <SearchBox role="search">
      <MivraIcon iconType="search" iconSize={20} />
      <input
        ref={input}
        value={text}
        maxLength={MAX_LENGTH}
        placeholder={i18n('searchFor...')}
        aria-label={i18n('searchFor...')}
        spellCheck={false}
        onChange={event => change(event.target.value)}
        onKeyDown={({ nativeEvent }) => isEscape(nativeEvent) && change('')}
      />
      {text && (
        <MivraIconButton
          iconType="exit"
          iconSize={24}
          aria-label={i18n('clearSearch')}
          onClick={() => {
            change('');
            // The button goes, and would take the focus with it.
            input.current?.focus();
          }}
        />
      )}
    </SearchBox>
  );
}

/** The look of all fields that search. */
export const SearchBox = styled.div`
  align-items: center;
  background: var(--color-inbox-background);
  border-radius: 12px;
  color: var(--color-text-subtle);
  display: flex;
  flex: none;
  gap: 10px;
  height: 46px;
  padding: 0 14px;

  &:has(input:focus-visible) {
    outline: 2px solid var(--focus-ring);
    outline-offset: -2px;
  }

  input {
    background: none;
    border: 0;
    color: var(--color-text);
    flex: 1;
    min-width: 0;
    outline: 0;
    padding: 0;
  }

  button {
    color: inherit;
    margin-inline-end: -4px;
  }
`;
