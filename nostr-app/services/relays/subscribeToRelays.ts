import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import { afterFirstNotes } from "../util/firstNotes.ts";
import { type AnswerEnd, GapWatch } from "./gapWatch.ts";
import type { Closer, RelayHandle, RelaySource, SubscriptionHandlers } from "./relayTypes.ts";
import { noteSilence } from "./silence.ts";

/** Milliseconds after which a relay counts as having sent all it holds. */
export const EOSE_TIMEOUT = 10_000;
/** The same for a relay that stayed silent before while others answered: one dead relay must not slow down everything. */
const SILENT_RELAY_TIMEOUT = 2000;

/** So a relay's refusal begins when it depends on who asks. */
const REFUSES_PERSON = /^(auth-required|restricted)/;

/** Of each pool, until they are heard again. */
const silentRelays = new WeakMap<RelaySource, Set<string>>();

export interface RelaysHandlers
  extends Pick<SubscriptionHandlers, "receivedEvent" | "alreadyHaveEvent" | "isStoredOnly"> {
  onevent?: (event: NostrEvent) => void;
  /** Called for each relay that is done, whether it answered or not. */
  oneose?: (areAllDone: boolean) => void;
  /**
   * Called for each relay that said itself that it has sent all it holds. When none did, an empty result means "could
   * not ask", never "there is none".
   */
  onanswer?: (url: string) => void;
  /** A lost connection is there again; what came meanwhile is missing. */
  onresume?: () => void;
  /**
   * A relay has sent as much as it was asked for, and all of it is newer than what it had sent before. Events from before
   * `completeFrom`, in seconds, may be missing. Comes later when the relay has to be asked how many it sends at a time.
   */
  ongap?: (completeFrom: number) => void;
  onclose?: (url: string, reason: string) => void;
  onAllClose?: (reasons: string[]) => void;
  /** Logs in at a relay that demands it; none when nobody is logged in, or when that waits for a press. */
  getAuthenticator?: (url: string) => ((relay: RelayHandle) => Promise<unknown>) | undefined;
  startLogin?: () => void;
  /** Whether a login may turn this refusal, and the relay may learn who asks. `isAlone` says that no other one is asked. */
  mayLogIn?: (url: string, relay: RelayHandle, reason: string, isAlone: boolean) => boolean;
  /** Whether a relay that has only asked who is there may hold back what is for the user alone, and must be told. */
  isPrivate?: (url: string) => boolean;
  /** A relay knows who asks, and still refuses to answer him. */
  onVainLogin?: (url: string) => void;
}

interface RelaySubState {
  /** It has said anything at all. */
  isHeard: boolean;
  /** It has sent what was asked for, or some of it. A refusal is no answer. */
  isAnswered: boolean;
  askedAtMs: number;
  subscription?: Closer;
  relay?: RelayHandle;
  eosed: boolean;
  closed: boolean;
  gaps: GapWatch;
  /** The login that this subscription has made. It holds for one connection. */
  hasAuthed?: { relay: RelayHandle; generation: number | undefined };
  eoseTimer?: ReturnType<typeof setTimeout>;
}

export interface RelaysSubscription extends Closer {
  /** Seconds. What these relays have sent leaves out nothing up to then; one that was lost may have more after that. */
  getCompleteUntil(urls: Iterable<string>): number;
}

/** One subscription to many relays. */
export function subscribeToRelays(
  pool: RelaySource,
  urls: string[],
  filters: Filter[],
  handlers: RelaysHandlers,
): RelaysSubscription {
  const states = new Map<string, RelaySubState>(
    urls.map((url) => [
      url,
      {
        isHeard: false,
        isAnswered: false,
        askedAtMs: performance.now(),
        eosed: false,
        closed: false,
        gaps: new GapWatch(filters, () => pool.getMaxLimit(url)),
      },
    ]),
  );
  const silent = silentRelays.get(pool) ?? new Set();
  silentRelays.set(pool, silent);
  const closeReasons: string[] = [];
  let eosedCount = 0;
  let isClosed = false;

  const isAnyHeard = () => [...states.values()].some(({ isHeard }) => isHeard);

  function hear(url: string, state: RelaySubState): void {
    state.isHeard = true;
    silent.delete(url);
    if (isClosed) state.subscription?.close();
  }

  function handleTimeout(url: string, state: RelaySubState): void {
    // When nobody is heard, it may be the network.
    if (!state.isHeard && isAnyHeard()) silent.add(url);
    markEose(state);
  }

  function markEose(state: RelaySubState): void {
    if (state.eosed || isClosed) return;
    state.eosed = true;
    clearTimeout(state.eoseTimer);
    eosedCount += 1;
    const isAnyAnswered = [...states.values()].some(({ isAnswered }) => isAnswered);
    if (eosedCount === states.size && !isAnyAnswered) noteSilence();
    handlers.oneose?.(eosedCount === states.size);
  }

  function tellOfGap(url: string, { findGap, isDoubtful }: AnswerEnd): void {
    const tell = () => {
      const completeFrom = findGap();
      if (completeFrom && !isClosed) handlers.ongap?.(completeFrom);
      return completeFrom !== undefined;
    };
    const isTold = tell();
    if (!isTold && isDoubtful && handlers.ongap) {
      void afterFirstNotes()
        .then(() => pool.learnLimits(url))
        .then(tell);
    }
  }

  function markClosed(url: string, state: RelaySubState, reason: string): void {
    markEose(state);
    if (state.closed || isClosed) return;
    state.closed = true;
    closeReasons.push(reason);
    handlers.onclose?.(url, reason);
    if (closeReasons.length === states.size) handlers.onAllClose?.(closeReasons);
  }

  async function subscribeTo(url: string, state: RelaySubState): Promise<void> {
    try {
      await pool.ensureRelay(url);
      if (isClosed) return;
      // Taken in the same step: an idle connection leaves the pool, and nobody looks after it there.
      const relay = pool.getRelay(url);
      state.relay = relay;
      state.gaps.begin();
      state.subscription = relay.subscribe(filters, {
        isStoredOnly: handlers.isStoredOnly,
        receivedEvent: (sender, event) => {
          hear(url, state);
          if (isClosed) return;
          state.isAnswered = true;
          // Some relays send the same events to every question; that says nothing of what they hold.
          if (matchFilters(filters, event)) state.gaps.take(event);
          handlers.receivedEvent?.(sender, event);
        },
        alreadyHaveEvent: handlers.alreadyHaveEvent,
        onevent: (event) => {
          // A relay can answer with other people's events, which would be taken for those asked for.
          if (!isClosed && matchFilters(filters, event)) handlers.onevent?.(event);
        },
        oneose: (isAnswer = true) => {
          if (isAnswer) hear(url, state);
          if (isClosed) return;
          const authenticate = handlers.getAuthenticator?.(url);
          if (isAnswer && relay.wantsLogin && authenticate && handlers.isPrivate?.(url)) {
            void askAgainAs(url, state, () => authenticate(relay));
            return;
          }
          state.isAnswered ||= isAnswer;
          if (isAnswer) tellOfGap(url, state.gaps.end());
          if (isAnswer && !state.eosed) handlers.onanswer?.(url);
          markEose(state);
        },
        onresume: () => {
          if (isClosed) return;
          state.gaps.begin();
          handlers.onresume?.();
        },
        onclose: (reason) => handleClose(url, state, relay, reason),
      });
    } catch (error) {
      markClosed(url, state, error instanceof Error ? error.message : String(error));
    }
  }

  /** Some relays leave out what is for others, without a word, until they know who asks. */
  async function askAgainAs(url: string, state: RelaySubState, logIn: () => Promise<unknown>): Promise<void> {
    const before = state.subscription;
    try {
      await logIn();
    } catch {
      // What it holds is still unknown.
      return markEose(state);
    }
    if (isClosed) return;
    await subscribeTo(url, state);
    before?.close();
  }

  async function handleClose(
    url: string,
    state: RelaySubState,
    relay: RelayHandle,
    reason: string,
  ): Promise<void> {
    if (!reason.startsWith("relay connection")) hear(url, state);
    const { hasAuthed } = state;
    const isLoggedIn = hasAuthed?.relay === relay && hasAuthed.generation === relay.generation;
    if (isLoggedIn && REFUSES_PERSON.test(reason)) handlers.onVainLogin?.(url);
    const canLogIn = !isLoggedIn && handlers.mayLogIn?.(url, relay, reason, states.size === 1);
    if (isClosed || !canLogIn) return markClosed(url, state, reason);
    const authenticate = handlers.getAuthenticator?.(url);
    if (!authenticate) return handlers.startLogin ? handlers.startLogin() : markClosed(url, state, reason);
    try {
      await authenticate(relay);
    } catch {
      return markClosed(url, state, reason);
    }
    state.hasAuthed = { relay, generation: relay.generation };
    if (!isClosed) await subscribeTo(url, state);
  }

  for (const [url, state] of states) {
    const timeLimitMs = states.size > 1 && silent.has(url) ? SILENT_RELAY_TIMEOUT : EOSE_TIMEOUT;
    state.eoseTimer = setTimeout(() => handleTimeout(url, state), timeLimitMs);
    subscribeTo(url, state);
  }
  if (states.size === 0) queueMicrotask(() => !isClosed && handlers.oneose?.(true));

  /** One that counts as silent may only be slow: nobody waits, but its answer gives it the full time again. */
  function leave(url: string, { subscription, isHeard, askedAtMs }: RelaySubState, reason: string): void {
    const restMs = askedAtMs + EOSE_TIMEOUT - performance.now();
    if (isHeard || !silent.has(url) || restMs <= 0) subscription?.close(reason);
    else setTimeout(() => subscription?.close(reason), restMs);
  }

  return {
    getCompleteUntil(wantedUrls) {
      const times = [...wantedUrls].map((url) => {
        const state = states.get(url);
        const isConnected = !state?.closed && state?.relay?.connected === true;
        return state?.gaps.getCompleteUntil(isConnected) ?? Number.NEGATIVE_INFINITY;
      });
      return Math.min(...times);
    },

    close(reason = "closed by caller") {
      if (isClosed) return;
      isClosed = true;
      for (const [url, state] of states) {
        clearTimeout(state.eoseTimer);
        leave(url, state, reason);
      }
    },
  };
}
