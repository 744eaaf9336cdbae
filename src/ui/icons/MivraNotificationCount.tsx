/** A small count on the corner of an icon button. */
import { styled } from 'styled-components';

export function MivraNotificationCount({ count }: { readonly count?: number }) {
  return (
    <Disc $isShown={Boolean(count && count > 0)}>
      {count !== undefined && count > 9 ? (
        <span>
          9<sup>+</sup>
        </span>
      ) : (
        count
      )}
    </Disc>
  );
}

const Disc = styled.span<{ $isShown: boolean }>`
  align-items: center;
  background: var(--red-area);
  border-radius: 50%;
  color: #fff;
  display: flex;
  font-size: 12px;
  font-weight: 600;
  height: 20px;
  justify-content: center;
  line-height: 1;
  opacity: ${({ $isShown }) => ($isShown ? 1 : 0)};
  position: absolute;
  inset-inline-end: -8px;
  top: -8px;
  transition: opacity var(--default-duration);
  width: 20px;

  sup {
    font-size: 0.85em;
    line-height: 0;
  }
`;
