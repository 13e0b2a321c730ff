import { SimplePool } from "nostr-tools/pool";
import { normalizeURL } from "nostr-tools/utils";

/** Browsers put off connections for seconds while many others fail, as they do where an account lists dead relays. */
const CONNECTION_TIMEOUT = 10_000;
/** Slow relays need some seconds to confirm a request. Less than a login waits, so that it can tell what is wrong. */
const PUBLISH_TIMEOUT = 9000;

/** The relays over which one remote signer is asked. */
export class SignerPool extends SimplePool {
  constructor() {
    // A phone that shows the signer app drops them for a while.
    super({ enableReconnect: true });
    this.maxWaitForConnection = CONNECTION_TIMEOUT;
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
      return relay;
    } catch (error) {
      if (known && known.openSubs.size > 0) this.relays.set(address, known);
      throw error;
    }
  }
}
