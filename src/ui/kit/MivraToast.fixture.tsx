import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { ToastUtils } from '../../state/toasts';
import { MivraToastContainer } from './MivraToastContainer';

export default {
  'every kind': () => {
    ToastUtils.pushVideoCallPermissionNeeded();
    ToastUtils.pushCopiedToClipBoard();
    ToastUtils.pushNoCameraFound();
    ToastUtils.pushFileSizeErrorAsByte(6_000_000);
    ToastUtils.pushMaximumAttachmentsError();
    return (
      <div style={{ height: 400 }}>
        <MivraToastContainer />
      </div>
    );
  },
} satisfies Fixtures;
