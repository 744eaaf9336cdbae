/**
 * Cuts a film after its first picture. Browsers decode several ahead, for which the sizes in the header do not count: one of 250
 * kilobytes could fill the memory with them.
 */
import { keepFirstSamples } from './mp4-tracks';
import { findEndOfFirstPicture, isWebm } from './webm';

/** Fails for a film of another kind than WebM and MP4, which no browser shows any more. */
export const cutAfterFirstPicture = (film: Uint8Array): Uint8Array =>
  isWebm(film) ? film.subarray(0, findEndOfFirstPicture(film)) : keepFirstSamples(film);
