/** The utility worker's entry: answers the job messages that the bridge posts. */
import { jobs } from './jobs';
import { serveJobs } from './serve-jobs';

serveJobs(jobs);
