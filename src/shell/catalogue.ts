/**
 * Every message between the windows and the main process: its name, its arguments, its answer, and which windows may
 * send it. Both ends read their types here, so a wrong name or argument does not compile.
 */
import type { LogLevel } from '../core/log';
import type { HttpRequest, HttpResponse } from './http';

export type PageName = 'main' | 'password' | 'about' | 'debugLog';

/** A stored log line as the main process reads it back. */
export interface LogEntry {
  readonly level: number;
  readonly time: string;
  readonly msg: string;
}

/** Page to main process, fire and forget. */
export interface Sends {
  log(level: LogLevel, redactedText: string): void;
  closeAbout(): void;
  resetDatabase(): void;
  drawAttention(): void;
  showWindow(): void;
  setAutoHideMenuBar(hide: boolean): void;
  setMenuBarVisibility(visible: boolean): void;
  restart(): void;
  readyForUpdates(): void;
  latestRelease(version: string): void;
  openDebugLog(): void;
  closeDebugLog(): void;
  saveDebugLog(text: string): void;
  setMediaPermissions(allowed: boolean): void;
  setCallMediaPermissions(allowed: boolean): void;
  askForMediaAccess(): void;
  setAutoUpdateEnabled(enabled: boolean): void;
  answerTheme(theme: string): void;
  readyForShutdown(error?: string): void;
  abortHttp(abortId: number): void;
  /** One database job: its id, the operation's name, then its arguments. */
  sqlJob(jobId: number, operation: string, ...args: unknown[]): void;
}

/** Page to main process, answered by a promise. */
export interface Requests {
  fetchLog(): LogEntry[];
  deleteAllLogs(): void;
  login(passPhrase: string): void;
  setPassword(newPassword: string | null, oldPassword: string | null): void;
  getStartInTray(): boolean;
  setStartInTray(value: boolean): void;
  getOpengroupPruning(): boolean;
  setOpengroupPruning(value: boolean): void;
  getUserDataPath(): string;
  eraseConfiguration(): void;
  eraseAttachments(): void;
  deleteOrphanedAttachments(): void;
  http(request: Omit<HttpRequest, 'signal'>, abortId: number): HttpResponse;
}

/** Page to main process; the page waits inside the call. */
export interface SyncRequests {
  getTranslations(): Record<string, string>;
  getMediaPermissions(): boolean;
  getCallMediaPermissions(): boolean;
  getAutoUpdateEnabled(): boolean;
}

/** Main process to a page, fire and forget. */
export interface Pushes {
  askTheme(): void;
  getReadyForShutdown(): void;
  focusChanged(hasFocus: boolean): void;
  /** The answer to a database job: its id, an error text or null, then the result. */
  sqlReply(jobId: number, error: string | null, result: unknown): void;
}

/** What each window may send. The database hands out keys and all messages, so only the main window has it. */
export const allowedMessages: Record<
  PageName,
  ReadonlySet<keyof Sends | keyof Requests | keyof SyncRequests> | 'all'
> = {
  main: 'all',
  password: new Set(['getTranslations', 'log', 'login', 'resetDatabase']),
  about: new Set(['getTranslations', 'log', 'closeAbout']),
  debugLog: new Set(['getTranslations', 'log', 'fetchLog', 'saveDebugLog', 'closeDebugLog']),
};
