/** The sound of a call, and its windows that may show over any screen: on the body, above what is open there. */
import { createPortal } from 'react-dom';
import { CallInFullScreenContainer } from './CallInFullScreenContainer';
import { CallSound } from './CallSound';
import { DraggableCallContainer } from './DraggableCallContainer';
import { IncomingCallDialog } from './IncomingCallDialog';

export const CallContainer = () =>
  createPortal(
    <>
      <CallSound />
      <DraggableCallContainer />
      <IncomingCallDialog />
      <CallInFullScreenContainer />
    </>,
    document.body,
  );
