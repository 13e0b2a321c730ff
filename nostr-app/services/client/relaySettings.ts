import { RelayPool } from "../relays/relayPool.ts";
import type { RelaySource } from "../relays/relayTypes.ts";
import { getDefaultRelayUrls, getSearchRelayUrls } from "../relays/relayUrls.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { isInsecureUrl, isWebsocketUrl } from "../util/urlTests.ts";
import type { SeparatePool } from "./publishing.ts";

/** Which relays may be reached without encryption: all, or those that the user has chosen. */
export function createRelaySettings(pool: RelaySource, isInsecureAllowed: boolean) {
  let allowInsecure = isInsecureAllowed;
  let browsingRelays: string[] = [];
  /** Asked for by a press of the user. */
  const wantedRelays = new Set<string>();
  /** Called with each change of the chosen relays. */
  const waiting = new Set<() => void>();
  let ownRelays: string[] = [];
  let trustedInsecureRelays: string[] = [];
  pool.setAllowInsecure(allowInsecure);

  /** To be called when this page has changed the stored relays. */
  function refreshTrustedRelays(): void {
    const chosen = [browsingRelays, ownRelays, getDefaultRelayUrls(), getSearchRelayUrls()].flat();
    const urls = chosen.filter((url) => isWebsocketUrl(url) && isInsecureUrl(url));
    const trusted = [...new Set(urls)].sort();
    if (trusted.join() === trustedInsecureRelays.join()) return;
    trustedInsecureRelays = trusted;
    pool.setTrustedInsecureRelayUrls(trusted);
  }
  refreshTrustedRelays();
  // Another tab may change them, too.
  localStorageService.listenChanges(refreshTrustedRelays);

  /** Chosen by the user or the client, and not only named by somebody else's events, or by the address of a link. */
  const isChosenRelay = (url: string): boolean =>
    [ownRelays, getDefaultRelayUrls(), getSearchRelayUrls()].flat().includes(url) ||
    (browsingRelays.includes(url) && wantedRelays.has(url));
  const checkWaiting = () => waiting.forEach((check) => void check());

  return {
    refreshTrustedRelays,
    isChosenRelay,
    getBrowsingRelays: () => browsingRelays,

    /** For a press of the user. It holds while they are on the screen. */
    wantRelays(urls: string[]): void {
      for (const url of urls) wantedRelays.add(url);
      checkWaiting();
    },
    /** For a change of account: a relay that also learned of the next one would know that both are one person. */
    forgetWantedRelays: () => wantedRelays.clear(),

    setAllowInsecure(isAllowed: boolean): void {
      allowInsecure = isAllowed;
      pool.setAllowInsecure(isAllowed);
    },
    /** The relays whose notes are on the screen. */
    setCurrentRelays(urls: string[]): void {
      browsingRelays = urls;
      refreshTrustedRelays();
      checkWaiting();
    },
    /** All relays that the user has chosen, for whatever purpose. */
    setOwnRelayUrls(urls: string[]): void {
      ownRelays = urls;
      refreshTrustedRelays();
      checkWaiting();
    },
    /**
     * Calls once all of these are chosen: by a press, or because they are the user's own, which a page may know only after
     * its first questions.
     */
    awaitChosenRelays(urls: string[], onchosen: () => void): () => void {
      const check = () => {
        if (!urls.every(isChosenRelay)) return;
        waiting.delete(check);
        onchosen();
      };
      waiting.add(check);
      check();
      return () => waiting.delete(check);
    },

    /** Connections that share nothing with the others, nor with the page's early ones, under the same rules. */
    createSeparatePool(): SeparatePool {
      const lifetime = new AbortController();
      const separate = new RelayPool({
        allowInsecure,
        lifetime: lifetime.signal,
        websocketImplementation: WebSocket,
      });
      separate.setTrustedInsecureRelayUrls(trustedInsecureRelays);
      return { pool: separate, close: () => lifetime.abort() };
    },
  };
}
export type RelaySettings = ReturnType<typeof createRelaySettings>;
