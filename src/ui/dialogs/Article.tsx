/** A dialog that only has something to read. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import type { Closable } from '../../state/modals';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';

/**
 * `onClose` comes from `Closable`; whoever opens the dialog decides what closing means.
 */
interface Props extends Closable {
  readonly title: string;
  readonly children: ReactNode;
}

/**
 * The button at the foot and the frame's own way out call the same `onClose`, as there is nothing
 * to confirm.
 */
export const Article = ({ title, onClose, children }: Props) => (
  <MivraWrapperModal
    title={title}
    onClose={onClose}
    okButton={{ text: i18n('close'), onClickOkHandler: onClose }}
  >
    <Text>{children}</Text>
  </MivraWrapperModal>
);

/**
 * Readers can select and copy the text. Headings, bold text and links stand out from the subtler
 * colour around them.
 */
const Text = styled.article`
  color: var(--color-text-subtle);
  user-select: text;

  h4 {
    color: var(--color-text);
    font-size: 15px;
    font-weight: 600;
    margin: 16px 0 6px;
  }
  p,
  ul {
    margin: 0 0 10px;
  }
  ul {
    padding-inline-start: 20px;
  }
  b,
  [role='link'] {
    color: var(--color-text);
    font-weight: 500;
  }
`;
