import { type Fixtures, row } from '../../../tests/fixtures/fixtures';
import { icons, MivraIcon, MivraIconButton, type MivraIconType } from './index';

const names = Object.keys(icons) as MivraIconType[];

export default {
  'the whole registry': () => (
    <div style={row}>
      {names.map(name => (
        <span key={name} title={name}>
          <MivraIcon iconType={name} iconSize="huge" />
        </span>
      ))}
    </div>
  ),
  'sizes, turns and outlines': () => (
    <div style={row}>
      {(['tiny', 'small', 'medium', 'large', 'huge', 'huge2', 'max'] as const).map(size => (
        <MivraIcon key={size} iconType="gear" iconSize={size} />
      ))}
      <MivraIcon iconType="chevron" iconRotation={90} iconColor="var(--color-accent)" />
      <MivraIcon
        iconType="circle"
        iconSize="huge"
        strokeColor="var(--blue-mark)"
        strokeWidth="16"
      />
      <MivraIcon iconType="loading" iconSize="large" rotateDuration={2} />
      <MivraIcon iconType="circle" noScale iconColor="#00bd40" />
      {[0, 1, 2].map(step => (
        <MivraIcon
          key={step}
          iconType="circle"
          iconColor="#00bd40"
          glowDuration={3}
          glowStartDelay={step}
        />
      ))}
    </div>
  ),
  buttons: () => (
    <div style={row}>
      <MivraIconButton iconType="exit" iconSize="large" aria-label="Close" onClick={() => {}} />
      {[1, 9, 10].map(count => (
        <MivraIconButton
          key={count}
          iconType="chatBubble"
          iconSize="huge"
          notificationCount={count}
          aria-label="Chats"
          onClick={() => {}}
        />
      ))}
    </div>
  ),
} satisfies Fixtures;
