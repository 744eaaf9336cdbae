import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { MivraNicknameDialog } from './MivraNicknameDialog';

export default {
  open: () => (
    <div style={{ height: 320 }}>
      <MivraNicknameDialog conversationId="maren" onClose={() => {}} />
    </div>
  ),
} satisfies Fixtures;
