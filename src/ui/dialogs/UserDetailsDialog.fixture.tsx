import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { UserDetailsDialog } from './UserDetailsDialog';

export default {
  open: () => (
    <div style={{ height: 680 }}>
      <UserDetailsDialog
        conversationId={`c7${'a1'.repeat(32)}`}
        userName="Maren"
        authorAvatarPath={null}
        onClose={() => {}}
      />
    </div>
  ),
} satisfies Fixtures;
