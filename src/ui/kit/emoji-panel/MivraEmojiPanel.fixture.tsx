import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { MivraEmojiPanel } from './MivraEmojiPanel';

export default {
  'above its button': () => (
    <div style={{ height: 510, position: 'relative' }}>
      <MivraEmojiPanel onEmojiClicked={() => {}} />
    </div>
  ),
} satisfies Fixtures;
