import type { NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { AdditionalKind } from "../constants/kinds.ts";
import { RELAY_CONNECT_TIMEOUT } from "../relays/connectionLimits.ts";
import type { RelayHandle, RelaySource } from "../relays/relayTypes.ts";
import { BrokenConnectionError, LostAnswerError } from "../relays/sockets/relaySocket.ts";
import { isClockDoubtful } from "../relays/wrongClock.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { untilOnline } from "../util/untilOnline.ts";
import { normalizeUrl } from "../util/url.ts";
import { signHttpAuthWith } from "./httpAuth.ts";
import type { AuthorEvents } from "./lookups/authorEvents.ts";
import { mayServeAfterLogin } from "./relayLogins.ts";
import type { RelaySettings } from "./relaySettings.ts";
import type { SeenEvents } from "./seenEvents.ts";
import { type EventSigner, signEventWith, signOnlyFor, UnreachableSignerError } from "./signer.ts";
import type { Subscriptions } from "./subscriptions.ts";

export const PUBLISH_QUORUM_CAP = 4;

/**
 * As many as people are advised to write to at least. An answer to several people goes to the relays of them all, which
 * may take nothing from strangers: once everybody has answered, it is out all the same.
 */
const ENOUGH_IN_THE_END = 2;

/** Relays for one event alone. */
export interface SeparatePool {
  pool: Pick<RelaySource, "ensureRelay" | "getRelay">;
  close(): void;
}

export interface PublishingDeps
  extends Pick<Subscriptions, "getAuthenticator" | "emitNewEvent">,
    Pick<SeenEvents, "trackEventSeenOn" | "trackEventExternalSeenOn" | "listenSeen" | "getSeenEventRelays">,
    Pick<AuthorEvents, "updateReplaceableEventCache">,
    Pick<RelaySettings, "getBrowsingRelays" | "isChosenRelay"> {
  pool: RelaySource;
  createSeparatePool: () => SeparatePool;
  getSigner: () => EventSigner | undefined;
  /** Whoever is logged in. */
  getPubkey: () => string | undefined;
}

/** Too few relays said that they took the event. */
export class PublishError extends AggregateError {
  /** Some may have taken it all the same. */
  readonly mayBeOut: boolean;
  /** Some have. */
  readonly isOut: boolean;

  constructor(errors: Error[], mayBeOut: boolean, isOut = false) {
    super(errors, "Too few relays accepted the event");
    this.isOut = isOut;
    this.mayBeOut = mayBeOut;
  }
}

const SECOND_ATTEMPT_AFTER_MS = 2500;

const getQuorum = (urls: string[]) => Math.min(urls.length / 3, PUBLISH_QUORUM_CAP);

type Authenticator = ((relay: RelayHandle) => Promise<unknown>) | undefined;

function describeError(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Relays speak for themselves. What became of the connection is said in the user's language. */
function explainRefusal(error: unknown): string {
  return error instanceof BrokenConnectionError ? lookupMessage(error.message) : describeError(error);
}

/**
 * When only the answer was lost, the relay has the event. Asked once more, it says so; nothing is there twice. Without a
 * connection the second attempt waits: a phone that was just woken up has no line in its first moments.
 */
async function publishSurely(relay: RelayHandle, event: NostrEvent): Promise<void> {
  try {
    await relay.publish(event);
  } catch (error) {
    if (!(error instanceof BrokenConnectionError)) throw error;
    if (!(error instanceof LostAnswerError)) await untilOnline(SECOND_ATTEMPT_AFTER_MS);
    await relay.publish(event);
  }
}

interface LoginRules {
  findLogin: () => Authenticator;
  /** Asked where a login may be in vain. */
  isWorthTrying?: () => boolean;
}

async function publishTo(
  pool: SeparatePool["pool"],
  url: string,
  event: NostrEvent,
  { findLogin, isWorthTrying = () => true }: LoginRules,
): Promise<RelayHandle> {
  await pool.ensureRelay(url).catch(() => {
    throw new Error(lookupMessage("Cannot connect to relay"));
  });
  // Taken in the same step: an idle connection leaves the pool.
  const relay = pool.getRelay(url);
  relay.publishTimeout = RELAY_CONNECT_TIMEOUT;
  try {
    await publishSurely(relay, event);
  } catch (error) {
    const mayHelp = mayServeAfterLogin(relay, describeError(error), isWorthTrying());
    const logIn = mayHelp ? findLogin() : undefined;
    if (!logIn) throw error;
    await logIn(relay);
    await publishSurely(relay, event);
  }
  return relay;
}

export function createPublishing(deps: PublishingDeps) {
  const { pool, createSeparatePool, getSigner, getAuthenticator, emitNewEvent } = deps;
  const { trackEventSeenOn, trackEventExternalSeenOn, updateReplaceableEventCache } = deps;
  /** Who has logged in at which relay in vain. Nobody signs for that again with each answer. */
  const vainLogins = new Set<string>();
  const { listenSeen, getSeenEventRelays } = deps;

  function handleQuorum(event: NostrEvent, urls: string[]): void {
    emitNewEvent(event, urls);
    // Private messages need the newest of these two at once.
    if (
      event.kind === AdditionalKind.DM_RELAYS ||
      event.kind === AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT
    ) {
      fireAndForget(() => updateReplaceableEventCache(event));
    }
  }

  /** Publishes over connections of its own, where only the event's own signer logs in. */
  function publishApart(signer: EventSigner, event: NostrEvent) {
    const separate = createSeparatePool();
    return {
      close: separate.close,
      publish: async (url: string) => {
        const logIn = (relay: RelayHandle) => relay.auth((draft) => signEventWith(signer, draft));
        await publishTo(separate.pool, url, event, { findLogin: () => logIn });
        trackEventExternalSeenOn(event.id, [url]);
      },
    };
  }

  /** A slow relay may demand a login when another account is current, and must not learn that the two are one. */
  async function publishAsUser(url: string, event: NostrEvent): Promise<void> {
    const author = getSigner();
    let hasTriedLogin = false;
    const findLogin = () => {
      const logIn = getSigner() === author ? getAuthenticator() : undefined;
      hasTriedLogin = logIn !== undefined;
      return logIn;
    };
    // An answer goes to other people's relays, too, which may take nothing but from their members.
    const isAnswer = event.tags.some(([name, value]) => name === "p" && value !== event.pubkey);
    const isAimed = event.kind === AdditionalKind.GIFT_WRAP || event.tags.some(([name]) => name === "-");
    const ownLogin = `${event.pubkey} ${normalizeUrl(url)}`;
    // What was left unsent goes out as the page loads, when the user's own relays aren't known yet.
    const isWorthTrying = () =>
      !isAnswer ||
      isAimed ||
      deps.isChosenRelay(url) ||
      deps.getBrowsingRelays().includes(url) ||
      !vainLogins.has(ownLogin);
    try {
      const relay = await publishTo(pool, url, event, { findLogin, isWorthTrying });
      trackEventSeenOn(event.id, relay);
    } catch (error) {
      const isAnswered = !(error instanceof BrokenConnectionError || error instanceof UnreachableSignerError);
      if (hasTriedLogin && isAnswered) vainLogins.add(ownLogin);
      throw error;
    }
  }

  /** A relay that sends the event back has it, whatever becomes of its answer. */
  function awaitReturn(event: NostrEvent, urls: string[]) {
    const returns = new Map(urls.map((url) => [normalizeUrl(url), Promise.withResolvers<void>()]));
    const stop = listenSeen(event.id, (url) => returns.get(url)?.resolve());
    return {
      stop,
      from: (url: string): Promise<void> => returns.get(normalizeUrl(url))?.promise ?? new Promise(() => {}),
    };
  }

  return {
    /** Calls once so many of the relays have shown the event as `publishEvent` asks for. Returns what ends the waiting. */
    awaitQuorum(urls: string[], id: string, onQuorum: () => void): () => void {
      const targets = new Set(urls.map(normalizeUrl));
      const check = () => {
        const count = getSeenEventRelays(id).filter(({ url }) => targets.has(url)).length;
        if (count === 0 || count < getQuorum([...targets])) return;
        stop();
        onQuorum();
      };
      const stop = listenSeen(id, check);
      check();
      return stop;
    },

    /**
     * Succeeds once a third of the relays, or four, have accepted the event; the others go on behind the scenes. After
     * all answers two are enough; else it fails with the reasons of all relays that refused. `signer` is for an
     * event that the current account has not signed: no relay learns that the two belong together.
     */
    publishEvent(urls: string[], event: NostrEvent, signer?: EventSigner): Promise<void> {
      const relayUrls = [...new Set(urls)];
      if (relayUrls.length === 0) return Promise.reject(new AggregateError([], "No relays to publish to"));
      const quorum = getQuorum(relayUrls);
      const apart = signer && publishApart(signer, event);
      const returned = awaitReturn(event, relayUrls);
      const errors: Error[] = [];
      let acceptedCount = 0;

      return new Promise((resolve, reject) => {
        const answers = relayUrls.map(async (url) => {
          try {
            await Promise.race([apart ? apart.publish(url) : publishAsUser(url, event), returned.from(url)]);
          } catch (error) {
            errors.push(new Error(`${url}: ${explainRefusal(error)}`, { cause: error }));
            return;
          }
          acceptedCount += 1;
          const isFirstTime = acceptedCount >= quorum && acceptedCount - 1 < quorum;
          if (!isFirstTime) return;
          handleQuorum(event, relayUrls);
          resolve();
        });
        Promise.all(answers).then(() => {
          apart?.close();
          returned.stop();
          if (acceptedCount >= quorum) return;
          if (acceptedCount >= ENOUGH_IN_THE_END) {
            handleQuorum(event, relayUrls);
            resolve();
            return;
          }
          const isLost = errors.some(({ cause }) => cause instanceof LostAnswerError);
          const isOut = acceptedCount > 0;
          if (isClockDoubtful(event, errors))
            errors.push(new Error(lookupMessage("This device's clock may be wrong")));
          reject(new PublishError(errors, isLost || isOut, isOut));
        });
      });
    },

    async signHttpAuth(url: string, method: string, content?: string): Promise<string> {
      const signer = getSigner();
      if (!signer) throw new Error("Please login first to sign the event");
      return signHttpAuthWith(signOnlyFor(deps.getPubkey(), signer), url, method, content);
    },
  };
}
