/*
 * Builds one client object by wiring a relay pool, a login session and a set of feature factories
 * together. The factories run in dependency order: each takes the functions made by earlier ones,
 * spread into its argument, so moving one above its sources breaks it. Shared state sits in the
 * pool and the session; the signer and pubkey are read through small getters at the moment of use,
 * which lets an account change reach every part without a rebuild. At the end all the functions
 * are copied onto the session itself, and that object is returned.
 */
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { getDesktopBridge } from "../desktop/desktopBridge.ts";
import { DesktopBridgePool } from "../relays/desktopBridgePool.ts";
import { RelayPool, type RelayPoolOptions } from "../relays/relayPool.ts";
import type { RelaySource } from "../relays/relayTypes.ts";
import type { LocalStorageService } from "../settings/localStorageService.ts";
import { createAuthorEvents } from "./lookups/authorEvents.ts";
import { createBigRelayEvents } from "./lookups/bigRelayEvents.ts";
import { createEventLookups } from "./lookups/eventLookups.ts";
import { createUserLists } from "./lookups/userLists.ts";
import { createOwnEventChanges } from "./ownEventChanges.ts";
import { createFavoriteRelays } from "./people/favoriteRelays.ts";
import { createProfiles } from "./people/profiles.ts";
import { createUserIndex } from "./people/userIndex.ts";
import { createPublishing } from "./publishing.ts";
import { createRelayChoice } from "./relayChoice.ts";
import { createRelaySettings } from "./relaySettings.ts";
import { createSeenEvents } from "./seenEvents.ts";
import { type EventSigner, signOnlyFor } from "./signer.ts";
import { createSubscriptions } from "./subscriptions.ts";
import { createTimelines } from "./timelines/timelines.ts";

/** Who is logged in; the account provider sets it. Tells of published events besides. */
class Session extends EventTarget {
  /**
   * A plain field: assigning it does not make the pool forget logins, which happens only when the
   * signer changes.
   */
  pubkey: string | undefined;
  #signer: EventSigner | undefined;
  readonly #forgetLogins: () => void;

  constructor(forgetLogins: () => void) {
    super();
    this.#forgetLogins = forgetLogins;
  }

  get signer(): EventSigner | undefined {
    return this.#signer;
  }

  /** Relays that know somebody by name must not take the next one for the same. */
  set signer(signer: EventSigner | undefined) {
    // Assigning the same signer object again keeps the current logins. The comparison is by
    // identity, so a new object for the same account still drops them.
    if (signer === this.#signer) return;
    // Stored before the logins are forgotten, so that code asking for the signer during that call
    // already gets the new one.
    this.#signer = signer;
    this.#forgetLogins();
  }
}

export interface ClientServiceDeps {
  database: IndexedDbService;
  settings: Pick<
    LocalStorageService,
    "getAllowInsecureConnection" | "getFilterOutOnionRelays" | "isNewAccount"
  >;
  /** The desktop shell's relays, or the page's own, unless given. */
  pool?: RelaySource;
  /**
   * Used only when a RelayPool is built here; a given pool or the desktop pool never receives
   * these limits.
   */
  relayLimits?: RelayPoolOptions["limits"];
}

export type ClientService = ReturnType<typeof createClientService>;

/**
 * The client's only way to relays. It is an event target besides: "newEvent" tells of each event that this client has
 * published.
 */
export function createClientService(deps: ClientServiceDeps) {
  const { database, settings, pool: givenPool, relayLimits: limits } = deps;
  // Session is declared further down, so this may be called only after that line has run; an
  // earlier call would throw a ReferenceError.
  const getSigner = () => session.signer;
  // Gives undefined while nobody is logged in. Otherwise it pairs the signer with the pubkey held
  // at the time of the call, so the result should be fetched anew for each use, not kept across an
  // account change.
  const getSign = () => {
    const signer = getSigner();
    return signer && signOnlyFor(session.pubkey, signer).signEvent;
  };
  const desktop = getDesktopBridge();
  // A given pool wins over the desktop shell, and the shell over the page's own pool.
  const pool =
    givenPool ?? (desktop ? new DesktopBridgePool(desktop.relay, getSign) : new RelayPool({ limits }));

  const session = new Session(() => pool.forgetLogins());
  // The insecure connection setting is read once, here, whereas the onion filter below is handed
  // on as a function.
  const relaySettings = createRelaySettings(pool, settings.getAllowInsecureConnection());
  const seenEvents = createSeenEvents(pool);
  const subscriptions = createSubscriptions({
    pool,
    announcements: session,
    getSigner,
    getPubkey: () => session.pubkey,
    ...relaySettings,
    ...seenEvents,
  });
  const bigRelayEvents = createBigRelayEvents({
    database,
    isOnionFilteredOut: settings.getFilterOutOnionRelays,
    ...subscriptions,
  });
  const authorEvents = createAuthorEvents({ database, ...subscriptions, ...bigRelayEvents });
  const userLists = createUserLists(authorEvents);
  const lookups = createEventLookups({ database, ...subscriptions, ...seenEvents, ...bigRelayEvents });
  // One index shared by the profiles part and init; a second instance would split the names
  // between them.
  const userIndex = createUserIndex();

  // The target is the session, not a copy, so the signer accessor and event methods stay live on
  // the result. Where two parts share a key, the later one wins.
  return Object.assign(session, {
    pool,
    ...relaySettings,
    ...seenEvents,
    ...subscriptions,
    ...bigRelayEvents,
    ...authorEvents,
    ...userLists,
    ...lookups,
    ...userIndex,
    ...createOwnEventChanges({
      database,
      isNewAccount: settings.isNewAccount,
      ...authorEvents,
      ...bigRelayEvents,
    }),
    ...createRelayChoice({ ...bigRelayEvents, ...seenEvents }),
    ...createPublishing({
      pool,
      getSigner,
      getPubkey: () => session.pubkey,
      ...relaySettings,
      ...subscriptions,
      ...seenEvents,
      ...authorEvents,
    }),
    ...createTimelines({ database, ...subscriptions, ...lookups, ...seenEvents }),
    ...createProfiles({
      database,
      // Passed as a function because pubkey is still undefined while this object is built; passing
      // the value would freeze that.
      getPubkey: () => session.pubkey,
      ...relaySettings,
      ...bigRelayEvents,
      ...userLists,
      ...lookups,
      ...userIndex,
    }),
    ...createFavoriteRelays({ database, ...lookups, ...userLists }),

    /** Learns the names of all stored profiles. */
    init: (): Promise<void> => database.iterateProfileEvents(userIndex.addUsernameToIndex),
  });
}
