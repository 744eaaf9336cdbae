/** Somebody is typing: a wave runs through three dots. */
import { keyframes, styled } from 'styled-components';

export function TypingAnimation() {
  return (
    <Row title={i18n('typingAlt')}>
      {i18n('typing')}
      <Dot />
      <Dot />
      <Dot />
    </Row>
  );
}

/** Each dot is at its peak a little later than the one before it. */
const wave = (peak: number) => keyframes`
  0%, ${peak - 20}%, ${peak + 20}%, 100% { opacity: 0.4; }
  0%, 100% { scale: 1; }
  ${peak}% { opacity: 1; scale: 1.3; }
`;

const Row = styled.span`
  align-items: center;
  color: var(--color-last-msg-txt);
  display: inline-flex;
  font-size: 12px;
  gap: 4px;
`;

const Dot = styled.span`
  animation: ${wave(20)} 1600ms infinite;
  background: var(--color-accent);
  border-radius: 50%;
  height: 4px;
  opacity: 0.4;
  width: 4px;

  &:nth-of-type(2) {
    animation-name: ${wave(30)};
  }
  &:nth-of-type(3) {
    animation-name: ${wave(40)};
  }

  @media (prefers-reduced-motion: reduce) {
    animation: none;
    opacity: 1;
  }
`;
