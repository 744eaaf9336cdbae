/** A notice in the middle of the timeline. */
import { styled } from 'styled-components';
import type { MivraIconType } from '../../../state/look';
import { MivraIcon } from '../../icons';

interface Props {
  readonly notificationText: string;
  readonly iconType?: MivraIconType;
}

export function NotificationBubble({ notificationText, iconType }: Props) {
  return (
    <Pill>
      {iconType && <MivraIcon iconType={iconType} iconSize={20} />}
      <span>{notificationText}</span>
    </Pill>
  );
}

const Pill = styled.div`
  align-items: center;
  border-radius: 20px;
  box-shadow: inset 0 0 0 1px var(--color-mivra-border);
  color: var(--color-pill-divider-text);
  display: flex;
  gap: 10px;
  margin: 6px auto 10px;
  max-width: 90%;
  min-height: 40px;
  /* As in a bubble: names stand here. */
  overflow: clip;
  overflow-wrap: anywhere;
  padding: 8px 18px;
  text-align: center;
  width: fit-content;
`;
