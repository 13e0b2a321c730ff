/** A pin list keeps and shows at most this many notes. */
export const MAX_PINNED_NOTES = 10;

/**
 * Seconds before the last sync at which the next one begins: gift wraps carry dates of up to two days ago, and the clock
 * may have run a day ahead.
 */
export const DM_SYNC_LOOKBACK = 72 * 60 * 60;

export const RETIRED_KEY_MAX_AGE = 90 * 24 * 60 * 60 * 1000;
/** Retired keys for private messages that an account keeps. */
export const RETIRED_KEY_MAX_COUNT = 10;

/** Milliseconds after which the id of an answered request between devices is forgotten. */
export const PROCESSED_SYNC_REQUEST_TTL = 600_000;

/** Relays that a code can send the client to; it has room for a hundred and more, which would hold up all others. */
export const MAX_RELAY_HINTS = 5;

/** Milliseconds. */
export const LONG_PRESS_DELAY = 400;

/** Stands in for the user's minimum trust score where the spam filter acts. */
export const SPAM_PERCENTILE_THRESHOLD = 60;

export const ENABLE_GOOGLE_LOGIN = true;

/** Whether one can look around as somebody else, without their key. */
export const ENABLE_NPUB_LOGIN = () => false;

/** Milliseconds for a request through the desktop shell's proxy or the page itself, unless its caller sets another limit. */
export const PROXY_FETCH_TIMEOUT = 15_000;
/** Milliseconds in which a media cache on this device must answer to count as there. */
export const BLOSSOM_CACHE_PROBE_TIMEOUT = 3000;
/** Milliseconds after which a picture is tried under its own address. */
export const IMAGE_FALLBACK_DELAY = 5000;

/** Notifications asked for at a time. */
export const NOTIFICATION_FETCH_LIMIT = 100;

/** How long a device waits for the key of another one before it may ask again. */
export const KEY_SYNC_RETRY_SECONDS = 60;
