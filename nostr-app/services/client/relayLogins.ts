import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { AdditionalKind } from "../constants/kinds.ts";
import type { RelayHandle, SignAuthEvent } from "../relays/relayTypes.ts";
import { BrokenConnectionError } from "../relays/sockets/relaySocket.ts";
import type { RelaysHandlers } from "../relays/subscribeToRelays.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { normalizeUrl } from "../util/url.ts";
import type { RelaySettings } from "./relaySettings.ts";
import { type EventSigner, signOnlyFor, UnreachableSignerError } from "./signer.ts";

// Any author, and any link, can name a relay that wants to know who reads. One that answers only after a login gets it
//
//   chosen by the user or the client (`isChosenRelay`)     at once
//   where a press has opened its feed (`wantRelays`)       at once
//   when asked for what is about the user alone            at once, unless others have named the relay for that
//   where a link from outside has opened its feed          after "Login"
//   else                                                   never
//   once a login there was in vain                         after a press; for what is about the user alone at once
//
// One that may hold back private messages without a word (`isPrivate`) is told in the same cases, but once a login there was
// in vain only after a press. What the user publishes is worth a login everywhere (`publishing.ts`).

export interface RelayLoginsDeps
  extends Pick<RelaySettings, "getBrowsingRelays" | "isChosenRelay" | "wantRelays"> {
  getSigner: () => EventSigner | undefined;
  /** Whoever is logged in. */
  getPubkey: () => string | undefined;
}

/** What came of one signer's logins. */
interface Logins {
  /** Always the same function, so that subscriptions which need the same login can share it. */
  sign: SignAuthEvent;
  /** Relays where the last one came to nothing. Whoever has refused it is not asked again without a press. */
  vainUrls: Set<string>;
  /** By relay, the questions that it has refused after a login. It may answer others. */
  refusedQuestions: Map<string, Set<string>>;
}

/** What one other person has written to the user is that person's, and lies on relays of their choice. */
const isAbout =
  (pubkey: string | undefined) =>
  ({ authors, "#p": recipients }: Filter): boolean => {
    const pubkeys = authors ?? recipients;
    return pubkeys?.length === 1 && pubkeys[0] === pubkey;
  };

/** Whom a relay doesn't serve it refuses the next page, too, and the same question about other people. */
function describeQuestion(filters: Filter[]): string {
  const kindsOfFilters = filters.map(({ since: _since, until: _until, limit: _limit, ...filter }) =>
    JSON.stringify([Object.keys(filter).sort(), filter.kinds?.toSorted((a, b) => a - b)]),
  );
  return [...new Set(kindsOfFilters)].sort().join();
}

/**
 * Whether a login may turn a refusal. Some relays say "restricted" also to those whom they have only just asked who they
 * are. Others mean it: `isWorthTrying` says whether to ask for a login that may be in vain.
 */
export const mayServeAfterLogin = (
  { wantsLogin }: Pick<RelayHandle, "wantsLogin">,
  reason: string,
  isWorthTrying: boolean,
): boolean =>
  reason.startsWith("auth-required") ||
  (isWorthTrying && wantsLogin === true && reason.startsWith("restricted"));

/** Which relays may learn who asks. */
export function createRelayLogins(deps: RelayLoginsDeps) {
  const { getSigner, getPubkey, getBrowsingRelays, isChosenRelay, wantRelays } = deps;
  const loginsOfSigners = new WeakMap<EventSigner, Logins>();
  /** Relays that ask everybody who is there, and have given a private message before they knew. */
  const openRelays = new Set<string>();

  function getLogins(): Logins | undefined {
    const signer = getSigner();
    if (!signer) return undefined;
    const logins = loginsOfSigners.get(signer) ?? {
      sign: (draft) => signOnlyFor(getPubkey(), signer).signEvent(draft),
      vainUrls: new Set(),
      refusedQuestions: new Map(),
    };
    loginsOfSigners.set(signer, logins);
    return logins;
  }

  function getAuthenticator() {
    const logins = getLogins();
    if (!logins) return undefined;
    const pubkey = getPubkey();
    return async (relay: RelayHandle) => {
      try {
        await relay.auth(logins.sign);
        logins.vainUrls.delete(relay.url);
      } catch (error) {
        const isAnswer = !(error instanceof BrokenConnectionError || error instanceof UnreachableSignerError);
        if (isAnswer) {
          logins.vainUrls.add(relay.url);
          if (pubkey) localStorageService.forgetRelayLogin(pubkey, relay.url);
        }
        throw error;
      }
    };
  }

  return {
    getAuthenticator,

    /** For a press of the user: these relays may ask for a login, also once more. */
    allowLogins(urls: string[]): void {
      wantRelays(urls);
      const logins = getLogins();
      for (const url of urls.map(normalizeUrl)) {
        logins?.vainUrls.delete(url);
        logins?.refusedQuestions.delete(url);
      }
    },

    noteEvent({ url, wantsLogin }: RelayHandle, { kind }: Pick<NostrEvent, "kind">): void {
      if (kind === AdditionalKind.GIFT_WRAP && wantsLogin) openRelays.add(url);
    },

    /** The rules for one question. With `isByHint` somebody else has named its relays, and may have made it up for the user. */
    createRules(
      filters: Filter[],
      isByHint = false,
    ): Pick<RelaysHandlers, "getAuthenticator" | "mayLogIn" | "isPrivate" | "onVainLogin"> {
      const question = describeQuestion(filters);
      const isVain = (url: string): boolean => {
        const logins = getLogins();
        const relayUrl = normalizeUrl(url);
        const isRefused = logins?.refusedQuestions.get(relayUrl)?.has(question);
        return isRefused || logins?.vainUrls.has(relayUrl) === true;
      };
      const mayLearnReader = (url: string) =>
        isChosenRelay(url) || (!isByHint && filters.some(isAbout(getPubkey())));
      return {
        getAuthenticator: (url) => (mayLearnReader(url) ? getAuthenticator() : undefined),
        mayLogIn(url, relay, reason, isAlone) {
          // Visitors can do without one relay of several.
          if (!mayServeAfterLogin(relay, reason, isAlone || getSigner() !== undefined)) return false;
          if (isVain(url)) return filters.every(isAbout(getPubkey()));
          return getBrowsingRelays().includes(url) || mayLearnReader(url);
        },
        isPrivate: (url) =>
          filters.some(({ kinds }) => kinds?.includes(AdditionalKind.GIFT_WRAP)) &&
          filters.every(isAbout(getPubkey())) &&
          !openRelays.has(normalizeUrl(url)) &&
          !isVain(url),
        onVainLogin(url) {
          const refused = getLogins()?.refusedQuestions;
          const relayUrl = normalizeUrl(url);
          refused?.set(relayUrl, new Set(refused.get(relayUrl)).add(question));
        },
      };
    },
  };
}
