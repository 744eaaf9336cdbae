/** The picture worker's entry. */
import { serveJobs } from '../../../core/worker/serve-jobs';
import { pictureJobs } from './jobs';

serveJobs(pictureJobs);
