/** The search box. The store keeps its text and what was found. */
import { useEffect } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { getConversationLookup, type WithConversations } from '../../state/conversations';
import { clearSearch, getSearch, updateSearchTerm } from '../../state/search';
import { SearchField } from '../kit/SearchField';

const SEARCH_DELAY_MS = 50;

interface Props {
  /** Starts a search and puts what it finds into the store. */
  readonly search: (text: string) => void;
}

/** One for the whole window: only the last text is searched for. */
let delayedSearch: ReturnType<typeof setTimeout> | undefined;

export function MivraSearchInput({ search }: Props) {
  const dispatch = useDispatch();
  const text = useSelector(getSearch).query;
  // A box that comes back is empty, and so is what it found.
  useEffect(() => () => void dispatch(clearSearch()), [dispatch]);
  const hasConversations = useSelector(
    (state: WithConversations) => Object.keys(getConversationLookup(state)).length > 0,
  );
  if (!hasConversations) {
    return null;
  }

  function change(typed: string) {
    clearTimeout(delayedSearch);
    if (!typed) {
      dispatch(clearSearch());
      return;
    }
    dispatch(updateSearchTerm(typed));
    // Also for "or": no message is searched for it, but Orla's name begins with it.
    if (typed.trim().length >= 2) {
      delayedSearch = setTimeout(() => search(typed), SEARCH_DELAY_MS);
    }
  }

  return <SearchField value={text} label={i18n('searchFor...')} onChange={change} />;
}
