/*
 * Keeps the favourite relays and relay sets on view and offers the actions that change them. The
 * published list gives relay urls and set ids; the ids are looked up among the loaded set events,
 * and a set shows once its event is there. Actions run through `change`, which hands the current
 * account and what is on view to the functions of favoriteRelayChanges and turns a failure into a
 * message and false. A new order is shown before it is saved and taken back if saving fails.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { type ReactNode, useCallback, useEffect, useMemo, useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { COMMUNITY_RELAY_SETS, IS_COMMUNITY_MODE } from "../../services/constants/urls.ts";
import { getReplaceableCoordinateFromEvent, makeCoordinate } from "../../services/events/coordinates.ts";
import { parseRelaySet, type RelaySet } from "../../services/relays/relaySet.ts";
import { dedupeRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { FavoriteRelaysContext, type FavoriteRelaysValue } from "../contexts/FavoriteRelaysContext.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import { guardAccount } from "../guardAccount.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { showFailure } from "../showFailure.ts";
import { showSlowSaving } from "../showSlowSaving.ts";
import * as changes from "./favoriteRelayChanges.ts";
import { getRelaySetId, parseFavoriteTags } from "./favoriteRelayTags.ts";
import { loadRelaySetEvents } from "./relaySetEvents.ts";

interface Favorites {
  urls: string[];
  setIds: string[];
}

/** Without a published list the relays of the sets that lie on this device stand in. */
function readFavorites(event: NostrEvent | null): Favorites {
  // Whatever the user has published is left aside in community mode. Without ids no set events are
  // loaded either, and the provider shows COMMUNITY_RELAY_SETS.
  if (IS_COMMUNITY_MODE) return { urls: [], setIds: [] };
  if (!event) {
    const localSets = localStorageService.getRelaySets();
    return { urls: dedupeRelayUrls(...localSets.map(({ relayUrls }) => relayUrls)), setIds: [] };
  }
  const { urls, setTags } = parseFavoriteTags(event);
  return { urls, setIds: setTags.map((tag) => getRelaySetId(tag, event.pubkey)) };
}

/** The favourites as published, or in an order that the user has just given them. */
function useFavorites(event: NostrEvent | null) {
  // The memo matters beyond speed: the comparison below goes by identity, so this object may
  // change only when the event does.
  const published = useMemo(() => readFavorites(event), [event]);
  const [reordered, setReordered] = useState({ published, ...published });
  // An order counts only on top of the list that it was made for. As soon as another event
  // arrives, from this device or elsewhere, the published order shows again without any resetting.
  const shown = reordered.published === published ? reordered : published;
  // A partial order leaves the other half as shown: new `urls` keep a set order that is still
  // being saved. Null drops both.
  const showOrder = useCallback(
    (order: Partial<Favorites> | null) =>
      setReordered({ published, ...(order ? shown : published), ...order }),
    [published, shown],
  );
  return { shown, showOrder };
}

/** Relay sets by their coordinates: a change may end when another account is current. */
function useRelaySetEvents({ pubkey, relayList }: NostrValue, setIds: string[]) {
  const [events, setEvents] = useState<ReadonlyMap<string, NostrEvent>>(new Map());
  // Read when loading starts. The relay urls themselves are no dependency of the effect, so a
  // relay list that arrives later doesn't begin the loading again.
  const getWriteRelayUrls = useLatest(relayList?.write ?? []);
  const show = useCallback((event: NostrEvent) => {
    // Copied because React takes notice only of a new map, and built from the previous state so
    // that events arriving in quick succession don't overwrite one another.
    setEvents((known) => new Map(known).set(getReplaceableCoordinateFromEvent(event), event));
  }, []);

  // Each version of the list brings a new array, often with the same ids. As a string they compare
  // by value, so loading starts again only when the ids or their order differ.
  const wantedIds = JSON.stringify(setIds);
  useEffect(() => {
    const ids: string[] = JSON.parse(wantedIds);
    if (!pubkey || ids.length === 0) return;
    const wanted = new AbortController();
    const { signal } = wanted;
    loadRelaySetEvents({ pubkey, ids, writeRelayUrls: getWriteRelayUrls(), onfound: show, signal });
    // Calls off the loading for the former account or ids, also when the provider goes away.
    return () => wanted.abort();
  }, [pubkey, wantedIds, getWriteRelayUrls, show]);

  return { events, show };
}

type FavoriteActions = Omit<FavoriteRelaysValue, "favoriteRelays" | "relaySets">;
type Change = (owner: changes.FavoriteRelaysOwner) => Promise<void>;

/** `change` tells of its failure under the name given. Without an order `showOrder` shows the published one. */
function createActions(
  change: (whatFailed: string, change: Change) => Promise<boolean>,
  showOrder: (order: Partial<Favorites> | null) => void,
): FavoriteActions {
  async function reorder(order: Partial<Favorites>, whatFailed: string, run: Change): Promise<boolean> {
    showOrder(order);
    const isSaved = await change(whatFailed, run);
    // Only a failure needs this: after a save, the new event replaces the shown order by itself.
    if (!isSaved) showOrder(null);
    return isSaved;
  }
  return {
    addFavoriteRelays: (urls) =>
      change("Failed to add favorite relays", (owner) => changes.addFavoriteRelays(owner, urls)),
    deleteFavoriteRelays: (urls) =>
      change("Failed to delete favorite relays", (owner) => changes.deleteFavoriteRelays(owner, urls)),
    reorderFavoriteRelays: (urls) =>
      reorder({ urls }, "Failed to reorder favorite relays", (owner) =>
        changes.reorderFavoriteRelays(owner, urls),
      ),
    createRelaySet: (name, urls = []) =>
      change("Failed to create relay set", (owner) => changes.createRelaySet(owner, name, urls)),
    addRelaySets: (events) =>
      change("Failed to add relay sets", (owner) => changes.addRelaySets(owner, events)),
    deleteRelaySet: (id) =>
      change("Failed to delete relay set", (owner) => changes.deleteRelaySet(owner, id)),
    updateRelaySet: (relaySet) =>
      change("Failed to update relay set", (owner) => changes.updateRelaySet(owner, relaySet)),
    reorderRelaySets: (relaySets) => {
      const setIds = relaySets.map(({ id }) => id);
      return reorder({ setIds }, "Failed to reorder relay sets", (owner) =>
        changes.reorderRelaySets(owner, setIds),
      );
    },
  };
}

/** The relays and relay sets that the user likes to read. */
export function FavoriteRelaysProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  const { pubkey, relayList } = nostr;
  const { shown, showOrder } = useFavorites(nostr.favoriteRelaysEvent);
  const { events, show: showRelaySet } = useRelaySetEvents(nostr, shown.setIds);
  const favoriteRelays = shown.urls;
  const relaySets: RelaySet[] = useMemo(() => {
    if (IS_COMMUNITY_MODE) return [...COMMUNITY_RELAY_SETS];
    // Follows the order of the ids and passes over those whose event hasn't been found yet. The
    // coordinate holds the pubkey, so sets left in the map from another account don't match.
    return shown.setIds.flatMap((id) => {
      const event = pubkey && events.get(makeCoordinate(Relaysets, pubkey, id));
      return event ? [parseRelaySet(event)] : [];
    });
  }, [shown.setIds, events, pubkey]);

  // The client service hears of all relays that the user has chosen, once each: those of the relay
  // list, the favourites and the members of the shown sets.
  useEffect(() => {
    const own = relayList ? [relayList.read, relayList.write] : [];
    const ofSets = relaySets.map(({ relayUrls }) => relayUrls);
    clientService.setOwnRelayUrls(dedupeRelayUrls(...own, favoriteRelays, ...ofSets));
  }, [relayList, favoriteRelays, relaySets]);

  // `showOrder` belongs here too, since it closes over the list of its render. After a failed
  // save, the one called must know the list published by then.
  const getLatest = useLatest({ nostr, favoriteRelays, relaySets, showOrder });
  const actions = useMemo(() => {
    async function change(whatFailed: string, run: Change): Promise<boolean> {
      // Read once for each action, so account, publishing function and shown lists belong together
      // even if a render comes in between.
      const latest = getLatest();
      const { pubkey, followAccount, publish, updateFavoriteRelaysEvent } = latest.nostr;
      try {
        // Thrown inside the `try`, so a missing login takes the same way as other failures: a
        // message, then false.
        if (!pubkey) throw new Error(lookupMessage("You need to login first"));
        const saving = run({
          pubkey,
          publish,
          updateFavoriteRelaysEvent,
          showRelaySet,
          checkAccount: guardAccount(followAccount),
          shownUrls: latest.favoriteRelays,
          shownRelaySets: latest.relaySets,
        });
        // The saving is already under way here; waiting for it inside the `try` lets its rejection
        // reach the message below.
        await showSlowSaving(saving);
        return true;
      } catch (error) {
        showFailure(lookupMessage(whatFailed), error);
        return false;
      }
    }
    return createActions(change, (order) => getLatest().showOrder(order));
  }, [getLatest, showRelaySet]);

  const value = useMemo(
    () => ({ favoriteRelays, relaySets, ...actions }),
    [favoriteRelays, relaySets, actions],
  );
  return <FavoriteRelaysContext value={value}>{children}</FavoriteRelaysContext>;
}
