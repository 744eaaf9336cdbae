/** The utility worker's entry: answers the job messages that the bridge posts. */
import { answerJob, type JobMessage } from './jobs';
import { buffersOfResult } from './transfer';

self.addEventListener('message', async (event: MessageEvent<JobMessage>) => {
  const reply = await answerJob(event.data);
  self.postMessage(reply, { transfer: buffersOfResult(reply[2]) });
});
