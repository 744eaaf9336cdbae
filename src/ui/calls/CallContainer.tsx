/** The windows of a call that may show over any screen: on the body, above what is open there. */
import { createPortal } from 'react-dom';
import { CallInFullScreenContainer } from './CallInFullScreenContainer';
import { DraggableCallContainer } from './DraggableCallContainer';
import { IncomingCallDialog } from './IncomingCallDialog';

export const CallContainer = () =>
  createPortal(
    <>
      <DraggableCallContainer />
      <IncomingCallDialog />
      <CallInFullScreenContainer />
    </>,
    document.body,
  );
