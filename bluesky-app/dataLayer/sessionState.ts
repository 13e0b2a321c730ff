import { PersistedReactiveStore, ReactiveStore, Signal } from "../core/signals.ts";

/** One selection for all accounts, as earlier versions kept it. */
export const LEGACY_SELECTED_FEED_URI_STORAGE_KEY = "home-view-currentFeedUri";

/** What this device remembers for one account and the server doesn't know. */
export interface SessionState {
  /** The feed that the home screen shows; null until one is chosen. */
  $selectedFeedUri: Signal.State<string | null>;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The first account that starts here inherits the old selection. */
function migrateLegacySelectedFeedUri(storageKey: string): void {
  if (localStorage.getItem(storageKey) !== null) return;
  const legacyText = localStorage.getItem(LEGACY_SELECTED_FEED_URI_STORAGE_KEY);
  localStorage.removeItem(LEGACY_SELECTED_FEED_URI_STORAGE_KEY);
  const selectedFeedUri = legacyText === null ? null : parseJson(legacyText);
  if (selectedFeedUri) localStorage.setItem(storageKey, JSON.stringify({ selectedFeedUri }));
}

class PersistedSessionState extends PersistedReactiveStore implements SessionState {
  $selectedFeedUri: Signal.State<string | null>;

  constructor(storageKey: string) {
    super(storageKey);
    this.$selectedFeedUri = new Signal.State<string | null>(null);
  }
}

class SignedOutSessionState extends ReactiveStore implements SessionState {
  $selectedFeedUri: Signal.State<string | null>;

  constructor() {
    super("sessionState");
    this.$selectedFeedUri = new Signal.State<string | null>(null);
  }
}

/** `session` is null when nobody is signed in; nothing is kept then. */
export function createSessionState(session: { did: string } | null): SessionState {
  if (!session) return new SignedOutSessionState();
  const storageKey = `session-state:${session.did}`;
  migrateLegacySelectedFeedUri(storageKey);
  return new PersistedSessionState(storageKey);
}
