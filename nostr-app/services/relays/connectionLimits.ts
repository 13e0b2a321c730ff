/** Milliseconds for a connection to open, and for a relay to answer a published event. */
export const RELAY_CONNECT_TIMEOUT = 10_000;

/** Milliseconds before each further attempt; the last one holds for all that follow. */
export const RELAY_RETRY_DELAYS: readonly number[] = [1000, 2000];

/** After so many failed attempts in a row a connection gives up and ends its subscriptions. */
export const RELAY_MAX_CONNECT_ATTEMPTS = 3;

/** Characters. No relay takes an event that long, and to read a few such messages would hold up the page for seconds. */
export const MAX_MESSAGE_LENGTH = 5_000_000;
