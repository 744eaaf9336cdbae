/** The places of the composer. */
import { css, styled } from 'styled-components';

/** In a low window the last line gives way, which is the text: it scrolls. */
export const InputArea = styled.div`
  align-self: stretch;
  background: var(--color-composeMsgInput);
  border-radius: 16px;
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;

  > :not(:last-child) {
    flex: none;
  }

  :root[data-theme='light'] & {
    box-shadow: var(--color-mivra-shadow);
  }
  @media (forced-colors: active) {
    outline: 1px solid;
  }
`;

/** Beside it, for the one large button. */
export const ButtonPlace = styled.div`
  flex: none;
  width: 60px;
`;

/** In a narrow window the text has a line to itself: between the buttons there would be room for three letters. */
export const Strip = styled.div`
  align-items: flex-end;
  display: flex;
  gap: 10px;
  min-height: 0;
  padding: 6px 16px 16px;

  @container (width < 636px) {
    display: grid;
    grid-template: minmax(0, 1fr) auto / 1fr auto;

    > ${InputArea} {
      grid-area: 1 / 1 / 2 / 3;
    }
    > ${ButtonPlace} {
      grid-column: 2;
    }
  }
`;

/** In the place of the text. */
export const RecorderRow = styled.div`
  align-items: center;
  display: flex;
  gap: 12px;
  height: 60px;
  padding-block: 0;
  padding-inline: 12px 8px;

  time {
    color: var(--color-text);
    font-size: 15px;
    font-variant-numeric: tabular-nums;
  }
`;

/** The look of what goes with a message and stands above its text. */
export const aboveText = css`
  align-items: center;
  border-bottom: 1px solid var(--color-mivra-border);
  display: flex;
  gap: 12px;
  margin: 0 14px;
  padding: 12px 0;
`;
