import type { AbstractRelay } from "nostr-tools/abstract-relay";
import { SimplePool } from "nostr-tools/pool";
import { normalizeURL } from "nostr-tools/utils";

/** Browsers put off connections for seconds while many others fail, as they do where an account lists dead relays. */
const CONNECTION_TIMEOUT = 10_000;
/** Slow relays need some seconds to confirm a request. Less than a login waits, so that it can tell what is wrong. */
const PUBLISH_TIMEOUT = 9000;
/** A relay that is there has answered a ping by then. */
const PING_TIMEOUT = 10_000;
/** Who comes back from the signer app waits for its answer: the first attempts come sooner than the library's. */
const RECONNECT_AFTER = [1000, 3000, 10_000, 20_000, 30_000, 60_000];
/** Of the signer's messages. Some relays keep them for some minutes, and a phone may have slept through them. */
const MISSED_MESSAGES = 20;

/**
 * Where an open connection breaks, some browsers tell of an error before the end. The library takes that for an address
 * that can't be reached, and gives up all that waits for an answer.
 */
class SignerSocket extends WebSocket {
  constructor(url: string) {
    super(url);
    this.addEventListener("open", () => {
      this.onerror = null;
    });
  }
}

/** Phones cut off pages that nobody looks at, and not every browser notices: it would wait for answers for ever. */
async function replaceDeadConnection(relay: AbstractRelay): Promise<void> {
  await relay["pingpong"]();
  // The library waits for the goodbye of who is gone.
  if (relay["ws"]?.readyState === WebSocket.CLOSING) relay["handleHardClose"]("no answer to a ping");
}

/** The relays over which one remote signer is asked. */
export class SignerPool extends SimplePool {
  readonly #ended = new AbortController();

  constructor() {
    // A phone that shows the signer app drops them for a while.
    super({ enableReconnect: true });
    this["_WebSocket"] = SignerSocket;
    this.maxWaitForConnection = CONNECTION_TIMEOUT;
    const checkRelays = () => {
      if (document.visibilityState === "visible") this.relays.forEach(replaceDeadConnection);
    };
    document.addEventListener("visibilitychange", checkRelays, { signal: this.#ended.signal });
  }

  override destroy(): void {
    this.#ended.abort();
    super.destroy();
  }

  /** The library asks for new messages only, also when it connects again. Answers to other requests change nothing. */
  override subscribe(...[urls, filter, params]: Parameters<SimplePool["subscribe"]>) {
    return super.subscribe(urls, { ...filter, limit: MISSED_MESSAGES }, params);
  }

  /** The library lets go of a relay that can't be reached, although its subscription is the one that hears the answers. */
  override async ensureRelay(...[url, options]: Parameters<SimplePool["ensureRelay"]>) {
    const address = normalizeURL(url);
    const known = this.relays.get(address);
    // It is dialled now. Each planned attempt that fails plans another one.
    clearTimeout(known?.["reconnectTimeoutHandle"]);
    try {
      const relay = await super.ensureRelay(url, options);
      relay.publishTimeout = PUBLISH_TIMEOUT;
      relay.pingTimeout = PING_TIMEOUT;
      relay.resubscribeBackoff = RECONNECT_AFTER;
      return relay;
    } catch (error) {
      if (known && known.openSubs.size > 0) this.relays.set(address, known);
      throw error;
    }
  }
}
