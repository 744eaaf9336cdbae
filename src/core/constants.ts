/** Durations, limits and other values that many rooms share. Durations are in milliseconds unless they say otherwise. */

const SECONDS = 1000;
const MINUTES = 60 * SECONDS;
const HOURS = 60 * MINUTES;
const DAYS = 24 * HOURS;

export const DURATION = { SECONDS, MINUTES, HOURS, DAYS } as const;

/** How long a message stays on its swarm. */
export const TTL_DEFAULT = {
  TYPING_MESSAGE: 20 * SECONDS,
  CALL_MESSAGE: 5 * MINUTES,
  TTL_MAX: 14 * DAYS,
} as const;

export const SWARM_POLLING_TIMEOUT = {
  ACTIVE: 5 * SECONDS,
  MEDIUM_ACTIVE: MINUTES,
  INACTIVE: 2 * MINUTES,
} as const;

export const CONVERSATION = {
  DEFAULT_MEDIA_FETCH_COUNT: 50,
  DEFAULT_DOCUMENTS_FETCH_COUNT: 100,
  /** In seconds. */
  MAX_VOICE_MESSAGE_DURATION: 300,
} as const;

/** Below the user-data folder. By its ending the search of macOS leaves it out. */
export const ATTACHMENTS_FOLDER = 'attachments.noindex';

/** Decimal megabytes: the file server counts so. */
export const MAX_ATTACHMENT_FILESIZE_BYTES = 6 * 1000 * 1000;

export const VALIDATION = {
  MAX_GROUP_NAME_LENGTH: 64,
  CLOSED_GROUP_SIZE_LIMIT: 100,
} as const;

/** URL schemes as `URL.protocol` gives them. */
export const PROTOCOLS = { HTTP: 'http:', HTTPS: 'https:' } as const;

/** Of the user's own name. */
export const MAX_USERNAME_LENGTH = 26;

/** Of contacts, groups and rooms. No name field takes as much, and every list that shows them would be burdened. */
export const MAX_RECEIVED_NAME_LENGTH = 200;

/** What is chosen stays green in every theme. */
export const UI = { COLORS: { GREEN: '#128b17' } } as const;

export const DEFAULT_RECENT_REACTS: readonly string[] = ['😂', '🥰', '😢', '😡', '😮', '😈'];

/** A shorter recording holds no sound. */
export const DEFAULT_MIN_AUDIO_MEMORY_SIZE = 500;
