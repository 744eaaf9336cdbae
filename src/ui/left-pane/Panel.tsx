/** The ground of whatever stands beside the navigation rail. */
import type { ComponentProps } from 'react';
import { styled } from 'styled-components';
import { MivraButton, MivraButtonType } from '../kit/MivraButton';

/** In a narrow window it leaves 370 px to the messages, beside the narrowest rail, but keeps what its rows need. */
export const PANEL_WIDTH = 'clamp(176px, 100cqw - 460px, clamp(290px, 27vw, 360px))';

export const Panel = styled.section`
  background: var(--color-conversation-list);
  border-radius: 20px;
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 6px;
  margin: 10px 0;
  overflow: hidden;
  padding: 10px 8px 0;
  position: relative;
  width: ${PANEL_WIDTH};
`;

/** What somebody fills in. It scrolls where the window is low. */
export const PanelForm = styled.div`
  /* Fields have the same ground as the search box of the other lists. */
  --color-input-background: var(--color-inbox-background);

  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  overflow-y: auto;
  scrollbar-width: none;

  > * {
    flex: none;
  }
  h3 {
    font-size: var(--font-size-h3);
    margin: 0;
  }
  h4 {
    color: var(--color-text-subtle);
    font-size: 13px;
    font-weight: 400;
    margin: 16px 0 0;
  }
`;

/** Goes on from there. It stands below what scrolls, and is as narrow as the panel. */
export function PanelButton(
  props: Pick<ComponentProps<typeof MivraButton>, 'text' | 'buttonColor' | 'disabled' | 'onClick'>,
) {
  return (
    <MivraButton
      {...props}
      buttonType={MivraButtonType.Brand}
      style={{
        flex: 'none',
        height: 'auto',
        margin: '10px 12px',
        minHeight: 60,
        minWidth: 0,
        overflowWrap: 'anywhere',
        whiteSpace: 'normal',
      }}
    />
  );
}

export const LIST_HEADING_HEIGHT = 40;

/** Over a part of a list. */
export const ListHeading = styled.h3`
  color: var(--color-text-subtle);
  font: 500 13px / ${LIST_HEADING_HEIGHT}px var(--font-default), OpenSans, sans-serif;
  letter-spacing: 0;
  margin: 0;
  padding: 0 14px;
`;
