/** Stands for a file that has no picture: its kind, or what becomes of it. */
import { styled } from 'styled-components';
import { MivraIcon } from '../icons';
import { Spinner } from '../kit/Spinner';

interface Props {
  readonly extension: string | undefined;
  readonly isMissing?: boolean;
  /** A missing one that is on its way. */
  readonly isPending?: boolean;
}

export function FileIcon({ extension, isMissing, isPending }: Props) {
  return (
    <Square>
      {isPending ? (
        <Spinner size="small" />
      ) : isMissing ? (
        <MivraIcon iconType="downloadAttachment" iconSize={22} />
      ) : extension ? (
        <span>{extension}</span>
      ) : (
        <MivraIcon iconType="document" iconSize={22} />
      )}
    </Square>
  );
}

const Square = styled.span`
  align-items: center;
  background: #00000026;
  border-radius: 12px;
  display: flex;
  flex: none;
  font-size: 12px;
  font-weight: 600;
  height: 48px;
  justify-content: center;
  text-transform: uppercase;
  width: 48px;

  > span {
    max-width: 40px;
    overflow: hidden;
    white-space: nowrap;
  }
`;
