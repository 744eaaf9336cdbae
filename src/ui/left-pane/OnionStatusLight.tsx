/** Whether messages find their way: green with paths to spare, amber with one, red without. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  getFirstOnionPathLength,
  getIsOnline,
  getOnionPathsCount,
} from '../../state/network-status';
import { tooltip } from '../kit/TooltipHost';

export function OnionStatusLight() {
  const isOnline = useSelector(getIsOnline);
  const hasPath = useSelector(getFirstOnionPathLength) > 1;
  const hasPathToSpare = useSelector(getOnionPathsCount) > 1;
  const label = isOnline ? 'Online' : 'Offline';
  const goodColor = hasPathToSpare ? 'var(--green-color)' : 'var(--color-warning)';
  return (
    <Light
      role="img"
      aria-label={label}
      {...tooltip(label)}
      data-tooltip-place="right"
      style={{ background: isOnline && hasPath ? goodColor : 'var(--color-destructive)' }}
    />
  );
}

const Light = styled.span`
  border: 3px solid var(--color-inbox-background);
  border-radius: 50%;
  forced-color-adjust: none;
  height: 18px;
  position: absolute;
  inset-inline-end: -6px;
  top: -6px;
  transition: background-color var(--default-duration);
  width: 18px;
`;
