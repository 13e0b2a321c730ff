import type { NostrEvent } from "nostr-tools/core";
import type { EncryptionKeypair } from "../../providers/contexts/NostrContext.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { hasComeOnlineSince } from "../../services/util/online.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import type { AnnouncedKeys } from "./announcedKeys.ts";
import type { Engine, EngineRun } from "./engineState.ts";
import type { HistorySync } from "./historySync.ts";

/** Requests between devices count for so many seconds, by the clock of this one. */
const REQUEST_AGE = 300;
/** A device whose clock is behind by less than this can ask, too, while this one listens. */
const MAX_SECONDS_BEHIND = 24 * 60 * 60;
const REQUEST_KINDS: readonly number[] = [
  AdditionalKind.CLIENT_KEY_ANNOUNCEMENT,
  AdditionalKind.KEY_TRANSFER,
];

/** Another device may choose other relays for the account while this one listens at the old ones. */
const RELAYS_LAST_MS = 600_000;
/** Whoever comes back to the page should not miss what is written to the new ones. */
const RELAYS_LAST_ON_RETURN_MS = 60_000;

/** Whoever has not answered so many in a row is probably away, and is asked again on coming back to the page. */
const LOGINS_UNTIL_AWAY = 4;

function wait(milliseconds: number, signal: AbortSignal): Promise<void> {
  if (milliseconds <= 0) return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, milliseconds);
    signal.addEventListener("abort", () => {
      clearTimeout(timer);
      resolve();
    });
  });
}

export interface LiveMessagesDeps {
  engine: Engine;
  historySync: HistorySync;
  refresh: AnnouncedKeys["refresh"];
  handleEvent: (run: EngineRun, event: NostrEvent) => Promise<void>;
  restart: (account: string, keypair: EncryptionKeypair) => void;
}

/** What the subscriptions of one run share. */
interface Hearing {
  seen: BoundedMap<string, true>;
  /** How often in a row the login at a relay has failed. Signers ask their users, who may have refused or be away. */
  failedLogins: Map<string, number>;
  requestSync: (relayUrl: string) => void;
  /** When the newest request for the key was made. A device that asks again has given up what it asked before. */
  newestRequestAt: number;
}

export type LiveMessages = ReturnType<typeof createLiveMessages>;

/** Listens on the account's relays, and fetches what came while one of them could not be heard. */
export function createLiveMessages(deps: LiveMessagesDeps) {
  const { engine, historySync, refresh, handleEvent, restart } = deps;
  const { client, listeners, retryAfterMs } = engine;

  /** One subscription a relay, so that each can be opened anew. Resolves once it listens, or can't. */
  function listen(run: EngineRun, relayUrl: string, hearing: Hearing) {
    const { account, signal, startedAt } = run;
    const { seen, failedLogins, requestSync } = hearing;
    const authors = [account];
    const now = Math.floor(Date.now() / 1000);
    const since = now - MAX_SECONDS_BEHIND;
    let isLive = false;
    const isOutdated = ({ kind, created_at }: NostrEvent) =>
      !isLive && REQUEST_KINDS.includes(kind) && created_at < now - REQUEST_AGE;
    // Relays may have missed the newest one, or send more than they were asked for.
    const isSuperseded = ({ kind, created_at }: NostrEvent) => {
      if (kind !== AdditionalKind.CLIENT_KEY_ANNOUNCEMENT) return false;
      if (!isLive && created_at < hearing.newestRequestAt) return true;
      hearing.newestRequestAt = created_at;
      return false;
    };
    return new Promise<void>((resolve) => {
      const subscription = client.subscribe(
        [relayUrl],
        [
          // The newest one shows whether the relay gives them to anybody, so that nobody need be asked to log in.
          { kinds: [AdditionalKind.GIFT_WRAP], "#p": authors, limit: 1 },
          { kinds: [AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT], authors, since: startedAt },
          { kinds: [AdditionalKind.CLIENT_KEY_ANNOUNCEMENT], authors, since, limit: 1 },
          { kinds: [AdditionalKind.KEY_TRANSFER], authors, since, limit: 100 },
        ],
        {
          onevent: (event) => {
            if (signal.aborted || seen.has(event.id)) return;
            // Some relays send all that they have stored, too. It comes in pages right after this.
            if (!isLive && event.kind === AdditionalKind.GIFT_WRAP) return;
            seen.set(event.id, true);
            if (isOutdated(event) || isSuperseded(event)) return;
            handleEvent(run, event).catch((error: unknown) => {
              console.error("[DM] an event could not be handled:", error);
              // The relay still has it.
              requestSync(relayUrl);
            });
          },
          onanswer: () => failedLogins.delete(relayUrl),
          oneose: () => {
            isLive = true;
            resolve();
          },
          onresume: () => requestSync(relayUrl),
          // Whether the connection is lost, or the relay itself has ended the subscription.
          onclose: async (_, reason) => {
            resolve();
            if (signal.aborted) return;
            subscription.close();
            if (/^(auth-required|restricted)/.test(reason)) {
              const failures = failedLogins.get(relayUrl) ?? 0;
              failedLogins.set(relayUrl, failures + 1);
              await wait(retryAfterMs * 2 ** Math.min(failures, LOGINS_UNTIL_AWAY), signal);
              // A longer timer would end at once.
              const pauseMs = Math.min(retryAfterMs * 2 ** failures, 2 ** 31 - 1);
              if (failures > LOGINS_UNTIL_AWAY) await untilOnline(pauseMs, signal);
            } else await untilOnline(retryAfterMs, signal);
            if (signal.aborted) return;
            await listen(run, relayUrl, hearing);
            requestSync(relayUrl);
          },
        },
      );
      signal.addEventListener("abort", () => {
        subscription.close();
        resolve();
      });
    });
  }

  /** The list of the account's relays may only not have been found yet. */
  async function startLater(run: EngineRun): Promise<void> {
    await untilOnline(retryAfterMs, run.signal);
    try {
      run.signal.throwIfAborted();
      await start(run);
      listeners.tell("dataChanged");
    } catch (error) {
      if (!run.signal.aborted) console.error("[DM] failed to fetch messages:", error);
    }
  }

  /** Another device may have chosen other relays for the account. */
  async function followRelays(run: EngineRun, relayUrls: string[], pauseMs?: number): Promise<void> {
    const { account, keypair, signal } = run;
    await refresh(account, pauseMs);
    const newest = await client.fetchDmRelays(account).catch(() => relayUrls);
    if (!signal.aborted && newest.join() !== relayUrls.join()) restart(account, keypair);
  }

  async function watchRelays(run: EngineRun, relayUrls: string[]): Promise<void> {
    while (!run.signal.aborted) {
      await followRelays(run, relayUrls, RELAYS_LAST_ON_RETURN_MS);
      await untilOnline(RELAYS_LAST_MS, run.signal);
    }
  }

  /**
   * Resolves once every relay listens and has been asked for its history, or could not be. A history can be endless:
   * `onListening` doesn't wait for it.
   */
  async function start(run: EngineRun, onListening: () => void = () => {}): Promise<void> {
    const { signal } = run;
    const processPage = historySync.createPageProcessor(run);
    const failedLogins: Hearing["failedLogins"] = new Map();
    const hearing: Hearing = {
      seen: new BoundedMap({ maxSize: 5000 }),
      failedLogins,
      requestSync,
      newestRequestAt: 0,
    };
    const requested = new Set<string>();
    /** Each relay by itself: one whose history never ends must not hold up what the others have. */
    const syncing = new Set<string>();
    const lastSyncAt = new Map<string, number>();

    async function sync(relayUrl: string): Promise<void> {
      if (failedLogins.has(relayUrl)) return;
      try {
        if (await historySync.syncRelay(run, relayUrl, processPage)) {
          run.isUnanswered = false;
          // Another relay may be silent, and is waited for.
          if (!signal.aborted) listeners.tell("dataChanged");
          return;
        }
      } catch (error) {
        if (signal.aborted) return;
        console.error("[DM] failed to fetch messages:", error);
      }
      untilOnline(retryAfterMs, signal).then(() => requestSync(relayUrl, true));
    }

    /** One synchronisation of a relay at a time; who asks meanwhile has a turn of his own. */
    async function requestSync(relayUrl: string, hasWaited = false): Promise<void> {
      requested.add(relayUrl);
      if (syncing.has(relayUrl) || signal.aborted) return;
      syncing.add(relayUrl);
      let lastAt = lastSyncAt.get(relayUrl) ?? Number.NEGATIVE_INFINITY;
      let isBack = hasWaited && hasComeOnlineSince(lastAt);
      while (requested.has(relayUrl) && !signal.aborted) {
        // Whoever comes back reads on at once.
        if (!isBack) await untilOnline(lastAt + retryAfterMs - performance.now(), signal);
        if (signal.aborted) return;
        requested.delete(relayUrl);
        lastAt = performance.now();
        lastSyncAt.set(relayUrl, lastAt);
        await sync(relayUrl);
        // A silent relay may have been waited for meanwhile.
        isBack = hasComeOnlineSince(lastAt);
        if (!signal.aborted) listeners.tell("dataChanged");
        void followRelays(run, relayUrls);
      }
      syncing.delete(relayUrl);
    }

    const relayUrls = await client.fetchDmRelays(run.account);
    signal.throwIfAborted();
    if (relayUrls.length === 0) {
      void followRelays(run, relayUrls, 0);
      void startLater(run);
      onListening();
      return;
    }
    void watchRelays(run, relayUrls);
    const requestAll = () => {
      for (const relayUrl of relayUrls) requestSync(relayUrl);
    };
    globalThis.window?.addEventListener("online", requestAll, { signal });
    run.isUnanswered = true;
    let listeningCount = 0;
    await Promise.all(
      relayUrls.map(async (relayUrl) => {
        syncing.add(relayUrl);
        lastSyncAt.set(relayUrl, performance.now());
        // A message that comes between the two would be missed the other way round.
        await listen(run, relayUrl, hearing);
        listeningCount += 1;
        if (listeningCount === relayUrls.length && !signal.aborted) onListening();
        if (!signal.aborted) await sync(relayUrl);
        syncing.delete(relayUrl);
        if (requested.has(relayUrl)) void requestSync(relayUrl);
      }),
    );
    signal.throwIfAborted();
  }

  return { start };
}
