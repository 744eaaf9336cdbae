/** In place of contacts among whom a search found nobody. It waits a moment, since the list may be on its way. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getTheme } from '../../state/theme';
import { ContactEmptyIcon } from '../icons/pictures/ContactEmptyIcon';
import { comeLate } from './motion';

export function SearchEmptyScreen() {
  const isDark = useSelector(getTheme) === 'dark';
  return (
    <Nobody>
      <ContactEmptyIcon isDark={isDark} />
      <bdi>No Contact Found!</bdi>
    </Nobody>
  );
}

const Nobody = styled.p`
  align-items: center;
  animation: ${comeLate} 0.3s;
  color: var(--color-text-subtle);
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 16px;
  justify-content: center;
  margin: 0 0 40px;
`;
