import { Signal, untrack } from "../core/signals.ts";
import { Poller, wait } from "../core/utils.ts";
import type { Api } from "../network/api.ts";

const POLL_INTERVAL_MS = 10_000;
/** The server leaves out whom the reader mutes after it has counted the page: one alone can come back as none. */
const TOP_COUNT = 10;
const MAX_CONFIRM_TRIES = 3;
const MAX_MARK_READ_ATTEMPTS = 5;
const RETRY_DELAY_MS = 1000;

/** Polls for as long as the returned function isn't called, and at once whenever the page comes into view. */
export function pollWhileOpen(poller: Poller): () => void {
  const onVisibilityChange = () => {
    if (document.visibilityState === "visible") poller.restart();
  };
  poller.start();
  document.addEventListener("visibilitychange", onVisibilityChange);
  return () => {
    poller.stop();
    document.removeEventListener("visibilitychange", onVisibilityChange);
  };
}

type NotificationApi = Pick<Api, "getNumNotifications" | "getNotifications" | "markNotificationsAsRead">;

/** Keeps the number of unread notifications. */
export class NotificationService {
  readonly api: NotificationApi;
  readonly $numNotifications = new Signal.State(0);
  readonly poller = new Poller(() => this.fetchNumNotifications(), POLL_INTERVAL_MS);
  /** The newest notification when the count was last allowed to rise. */
  _lastVerifiedTopUri: string | null = null;
  #markReadsStarted = 0;
  #markReadsRunning = 0;

  constructor(api: NotificationApi) {
    this.api = api;
  }

  start(): () => void {
    return pollWhileOpen(this.poller);
  }

  async fetchNumNotifications(): Promise<void> {
    const wasMarking = this.#markReadsRunning > 0;
    const markReadsBefore = this.#markReadsStarted;
    // A count from before or during a mark-read call would bring back what the user has just read.
    const isOutdated = () => wasMarking || this.#markReadsStarted !== markReadsBefore;
    const count = await this.api.getNumNotifications();
    const current = untrack(() => this.$numNotifications.get());
    if (isOutdated() || count === current) return;
    if (count < current || (await this.#confirmRise(isOutdated))) this.$numNotifications.set(count);
  }

  /** The server's count lags behind its list, so a rise counts only with a new notification on top. */
  async #confirmRise(isOutdated: () => boolean): Promise<boolean> {
    for (let tries = 1; tries <= MAX_CONFIRM_TRIES; tries++) {
      const topUri = await this.#readTopUri();
      if (isOutdated()) return false;
      if (topUri && topUri !== this._lastVerifiedTopUri) {
        this._lastVerifiedTopUri = topUri;
        return true;
      }
      if (tries < MAX_CONFIRM_TRIES) await wait(RETRY_DELAY_MS);
    }
    return false;
  }

  async #readTopUri(): Promise<string | undefined> {
    try {
      return (await this.api.getNotifications({ limit: TOP_COUNT })).notifications[0]?.uri;
    } catch (error) {
      console.warn("Could not read the newest notification:", error);
      return undefined;
    }
  }

  /** Shows none at once and tells the server that everything up to then was seen. */
  async markNotificationsAsRead(seenAt: string): Promise<void> {
    this.$numNotifications.set(0);
    this.#markReadsStarted++;
    this.#markReadsRunning++;
    try {
      for (let attempt = 1; attempt <= MAX_MARK_READ_ATTEMPTS; attempt++) {
        try {
          await this.api.markNotificationsAsRead(seenAt);
          return;
        } catch (error) {
          console.error("Failed to mark notifications as read", error);
        }
        await wait(RETRY_DELAY_MS);
      }
      // The server still counts them, and the next poll has to be able to say so.
      this._lastVerifiedTopUri = null;
    } finally {
      this.#markReadsRunning--;
    }
  }
}
