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
  'sizes and turns': () => (
    <div style={row}>
      {(['tiny', 'small', 'medium', 'large', 'huge', 'huge2', 'max'] as const).map(size => (
        <MivraIcon key={size} iconType="gear" iconSize={size} />
      ))}
      <MivraIcon iconType="chevron" iconRotation={90} iconColor="var(--color-accent)" />
    </div>
  ),
  buttons: () => (
    <div style={row}>
      <MivraIconButton iconType="exit" iconSize="large" aria-label="Close" onClick={() => {}} />
    </div>
  ),
} satisfies Fixtures;
