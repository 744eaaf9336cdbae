/**
 * The inside of the darkroom. It runs in a frame with a process of its own, which reaches nothing but the contents that it is
 * given: whatever one of them does here, it does to nobody else.
 */
import { type JobMessage, runJob } from '../../../../core/worker/serve-jobs';
import type { Asked, JobName, Report } from '../channel';
import { describeFilm } from './films';
import { describePicture } from './pictures';
import { describeSound } from './recordings';

const jobs: {
  readonly [Name in JobName]: (content: Blob, asked: Asked<Name>) => Promise<Report<Name>>;
} = { describePicture, describeFilm, describeSound };

addEventListener(
  'message',
  ({ ports: [port] }) => {
    port?.addEventListener('message', async ({ data }: MessageEvent<JobMessage>) =>
      port.postMessage(await runJob(jobs, data)),
    );
    port?.start();
  },
  { once: true },
);

// By this one the page sees whether the process still runs.
document.documentElement.append(document.createElement('iframe'));
