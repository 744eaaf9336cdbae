/** Shows the tooltips of a window. Stands once, at its root. */
import { Tooltip } from 'react-tooltip';
import { styled } from 'styled-components';

const SHOW_DELAY_MS = 500;

/** In a window without the focus the browser does not tell that something has moved away from under the pointer. */
const CLOSE_EVENTS = { scroll: true };

/** Properties for the element that the tooltip belongs to. The content is text, whatever stands in it. */
export const tooltip = (content: string) => ({ 'data-tooltip-content': content });

export function TooltipHost() {
  return (
    <Place>
      <StyledTooltip
        // With an id it would be read out after the name, which it repeats.
        anchorSelect="[data-tooltip-content]"
        delayShow={SHOW_DELAY_MS}
        globalCloseEvents={CLOSE_EVENTS}
        opacity={1}
        noArrow
      />
    </Place>
  );
}

/** Tooltips reckon from it, so that they find their place at every zoom. */
const Place = styled.div`
  inset: 0;
  pointer-events: none;
  position: fixed;
  z-index: 250;

  /* The menu that a button opened says enough of it. */
  :root:has(.contexify) & {
    display: none;
  }
`;

const StyledTooltip = styled(Tooltip)`
  && {
    background: var(--color-context-menu-bg);
    border-radius: 10px;
    box-shadow: 0 4px 16px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
    color: var(--color-text);
    font-size: 12px;
    max-width: 300px;
    overflow-wrap: anywhere;
    padding: 0;
  }
`;
