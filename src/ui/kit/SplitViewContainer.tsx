/** Two parts above each other, with a divider that can be dragged. */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getCallIsInFullScreen } from '../../state/calls';

const MIN_HEIGHT_TOP = 200;
const MIN_HEIGHT_BOTTOM = 0;
const KEY_STEP = 10;

interface Props {
  readonly top: ReactNode;
  readonly bottom: ReactNode;
  readonly disableTop?: boolean;
}

export function SplitViewContainer({ top, bottom, disableTop }: Props) {
  const isCallInFullScreen = useSelector(getCallIsInFullScreen);
  /** Kept while the top part is left out. */
  const [topHeight, setTopHeight] = useState<number>();
  const view = useRef<HTMLDivElement>(null);
  const divider = useRef<HTMLDivElement>(null);
  /** The pointer's last height during a drag. */
  const separatorYPosition = useRef<number>(undefined);
  const isDragging = useRef(false);

  const resize = useCallback((difference: number) => {
    const highest = (view.current?.clientHeight ?? 0) - MIN_HEIGHT_BOTTOM;
    setTopHeight(
      height => height && Math.max(MIN_HEIGHT_TOP, Math.min(height + difference, highest)),
    );
  }, []);

  useEffect(() => {
    function moveTo(y: number) {
      const previousY = separatorYPosition.current;
      if (previousY !== undefined) {
        separatorYPosition.current = y;
        resize(y - previousY);
      }
    }
    const drag = (event: MouseEvent) => isDragging.current && moveTo(event.clientY);
    const drop = () => {
      isDragging.current = false;
    };
    const fit = () => {
      if ((divider.current?.offsetTop ?? 0) + MIN_HEIGHT_TOP > window.innerHeight) {
        moveTo(Math.max(MIN_HEIGHT_TOP + 200, window.innerHeight / 2));
      }
    };
    document.addEventListener('mousemove', drag);
    document.addEventListener('mouseup', drop);
    window.addEventListener('resize', fit);
    return () => {
      document.removeEventListener('mousemove', drag);
      document.removeEventListener('mouseup', drop);
      window.removeEventListener('resize', fit);
    };
  }, [resize]);

  return (
    <Column ref={view}>
      {!disableTop && !isCallInFullScreen && (
        <TopSplitViewPanel topHeight={topHeight} setTopHeight={setTopHeight}>
          {top}
          <Divider
            ref={divider}
            role="separator"
            aria-orientation="horizontal"
            aria-valuenow={topHeight}
            tabIndex={0}
            onKeyDown={event => {
              const step = { ArrowUp: -KEY_STEP, ArrowDown: KEY_STEP }[event.key];
              if (step) {
                event.preventDefault();
                resize(step);
              }
            }}
            onMouseDown={event => {
              separatorYPosition.current = event.clientY;
              isDragging.current = true;
            }}
          />
        </TopSplitViewPanel>
      )}
      {bottom}
    </Column>
  );
}

interface PanelProps {
  readonly topHeight: number | undefined;
  readonly setTopHeight: (height: number) => void;
  readonly children: ReactNode;
}

function TopSplitViewPanel({ topHeight, setTopHeight, children }: PanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (topHeight === undefined) {
      setTopHeight(Math.max(MIN_HEIGHT_TOP, (panel.current?.clientHeight ?? 0) / 2));
    }
  }, [topHeight, setTopHeight]);

  return (
    <Panel ref={panel} style={{ height: topHeight, minHeight: topHeight }}>
      {children}
    </Panel>
  );
}

const Column = styled.div`
  display: flex;
  flex-direction: column;
  height: 100%;
`;

const Panel = styled.div`
  display: flex;
  flex-direction: column;
`;

const Divider = styled.div`
  align-items: center;
  background: var(--color-conversation-item-selected);
  cursor: row-resize;
  display: flex;
  flex: none;
  height: 5px;
  justify-content: center;
  margin-top: 2px;
  width: 100%;

  &::before {
    background: var(--color-text);
    border-radius: 1px;
    content: '';
    height: 2px;
    width: 10%;
  }
`;
