/** Stands at the outer edge of a message while messages are being selected. */
import { styled } from 'styled-components';
import { MivraIcon } from '../icons';

/** The click is handled by the row. */
export const SelectionBox = ({ isSelected }: { readonly isSelected: boolean }) => (
  <Box type="button" role="checkbox" aria-checked={isSelected} aria-label={i18n('selectMessage')}>
    <MivraIcon iconType={isSelected ? 'checkBoxTick' : 'checkBox'} iconSize={23} />
  </Box>
);

const Box = styled.button`
  background: none;
  border: 0;
  border-radius: 6px;
  color: var(--color-icon);
  flex: none;
  padding: 0;

  &[aria-checked='true'] {
    color: var(--green-color);
  }
`;
