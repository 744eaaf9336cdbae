/** What a page asks the main process to do with its window, and with what the main process keeps. */
import { log } from '../../core/log';
import { request, send } from './connection';

/** Sets, changes (with the old one) or removes (without a new one) the password of the database. */
export const setPassword = (newPassword: string | null = null, oldPassword: string | null = null) =>
  request('setPassword', newPassword, oldPassword);

export const setStartInTray = (value: boolean) => request('setStartInTray', value);
export const getStartInTray = () => request('getStartInTray');
export const setOpengroupPruning = (value: boolean) => request('setOpengroupPruning', value);
export const getOpengroupPruning = () => request('getOpengroupPruning');

export const drawAttention = () => send('drawAttention');

export function showWindow(): void {
  log.info('show window');
  send('showWindow');
}

export function restart(): void {
  log.info('restart');
  send('restart');
}

export const readyForUpdates = () => send('readyForUpdates');

export function setZoomFactor(factor: number): void {
  document.documentElement.style.zoom = String(factor);
}
