/*
 * Works out and publishes the changes of the favourites list and of single relay sets. Each change
 * starts from the newest event that changeOwnEvent hands over, not from what is on view, so that
 * additions from another device survive. changeFavorites is the common path for the list: it takes
 * the tags apart, applies the change, puts unknown tags back and saves. A relay set is an event of
 * its own, which createRelaySet publishes before the list may name it.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import {
  createFavoriteRelaysDraftEvent,
  createRelaySetDraftEvent,
} from "../../services/events/listDrafts.ts";
import { buildATag } from "../../services/events/tagBuilders.ts";
import { parseRelaySet, type RelaySet } from "../../services/relays/relaySet.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { randomString } from "../../services/util/randomString.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";
import type { NostrValue } from "../contexts/NostrContext.ts";
import {
  applyDifference,
  type FavoriteTags,
  getRelaySetId,
  parseFavoriteTags,
  reorder,
} from "./favoriteRelayTags.ts";

export interface FavoriteRelaysOwner extends Pick<NostrValue, "publish" | "updateFavoriteRelaysEvent"> {
  pubkey: string;
  /** Ends the action once another account is current. */
  checkAccount: () => void;
  /** What is on view now; a first list begins with it. */
  shownUrls: string[];
  shownRelaySets: RelaySet[];
  showRelaySet: (event: NostrEvent) => void;
}

/**
 * Unknown tags are held back from the changes, which therefore can't lose them.
 */
type FavoriteLists = Pick<FavoriteTags, "urls" | "setTags">;

/** Publishes a new version of the favourites. The change gives the new lists, or nothing when there is none. */
async function changeFavorites(
  owner: FavoriteRelaysOwner,
  change: (list: FavoriteLists) => Partial<FavoriteLists> | undefined,
): Promise<void> {
  const { pubkey, checkAccount, publish, updateFavoriteRelaysEvent, shownUrls } = owner;
  await clientService.changeOwnEvent({
    pubkey,
    kind: AdditionalKind.FAVORITE_RELAYS,
    async change(event) {
      const { otherTags, ...lists } = event
        ? parseFavoriteTags(event)
        : { urls: shownUrls, setTags: [], otherTags: [] };
      const changed = change(lists);
      if (!changed) {
        // Another device has done it already, or an answer was lost, and this one doesn't show it yet.
        if (event) await updateFavoriteRelaysEvent(event);
        return undefined;
      }
      // A change names only the half that it touches: new `urls` leave the set tags as they were,
      // and the other way round.
      const { urls, setTags } = { ...lists, ...changed };
      const draft = createFavoriteRelaysDraftEvent(urls, setTags, event?.content);
      // The draft is built from urls and set tags alone; without this step the tags of other
      // clients would vanish with each save.
      return { ...draft, tags: [...draft.tags, ...otherTags] };
    },
    save: async (draft) => {
      // Finding the newest version takes time in which the user may switch accounts, so the check
      // stands right before publishing.
      checkAccount();
      await updateFavoriteRelaysEvent(await publish(draft));
    },
  });
}

/**
 * Duplicates are dropped after normalizing, when two spellings of one address have become equal.
 * An address that normalizes to "" is left out.
 */
const normalizeUrls = (urls: string[]) => [...new Set(urls.map(normalizeUrl))].filter((url) => url !== "");

export async function addFavoriteRelays(owner: FavoriteRelaysOwner, urls: string[]): Promise<void> {
  await changeFavorites(owner, ({ urls: known }) => {
    // With A and B known, adding B and C gives A, B, C; adding B alone gives nothing to publish.
    const added = normalizeUrls(urls).filter((url) => !known.includes(url));
    return added.length > 0 ? { urls: [...known, ...added] } : undefined;
  });
}

export async function deleteFavoriteRelays(owner: FavoriteRelaysOwner, urls: string[]): Promise<void> {
  const deleted = normalizeUrls(urls);
  await changeFavorites(owner, ({ urls: known }) => {
    const kept = known.filter((url) => !deleted.includes(url));
    return kept.length < known.length ? { urls: kept } : undefined;
  });
}

export async function reorderFavoriteRelays(owner: FavoriteRelaysOwner, urls: string[]): Promise<void> {
  // A list comes back even if the order is the same, so this change doesn't take the way out for
  // "nothing to do".
  await changeFavorites(owner, (list) => ({ urls: reorder(list.urls, urls, (url) => url) }));
}

export async function addRelaySets(owner: FavoriteRelaysOwner, events: NostrEvent[]): Promise<void> {
  // The events are stored and shown before the list names them, so its new ids find their sets at
  // once. Should the list then fail to save, they stay out of view, as only listed sets are shown.
  for (const event of events) owner.showRelaySet(await indexedDbService.putReplaceableEvent(event));
  await changeFavorites(owner, ({ setTags }) => {
    // Compared by coordinate alone: a tag that also carries a relay hint still names the same set.
    const known = setTags.map(([, coordinate]) => coordinate);
    const added = events
      .map((event) => buildATag(event))
      .filter(([, coordinate]) => !known.includes(coordinate));
    return added.length > 0 ? { setTags: [...setTags, ...added] } : undefined;
  });
}

/** The set itself stays: others may use it. */
export async function deleteRelaySet(owner: FavoriteRelaysOwner, id: string): Promise<void> {
  await changeFavorites(owner, ({ setTags }) => {
    const kept = setTags.filter((tag) => getRelaySetId(tag, owner.pubkey) !== id);
    return kept.length < setTags.length ? { setTags: kept } : undefined;
  });
}

export async function reorderRelaySets(owner: FavoriteRelaysOwner, ids: string[]): Promise<void> {
  await changeFavorites(owner, ({ setTags }) => ({
    setTags: reorder(setTags, ids, (tag) => getRelaySetId(tag, owner.pubkey)),
  }));
}

/** Ids of sets whose publishing has failed: a second try must not make a second set. */
const unpublishedIds = new Map<string, string>();

export async function createRelaySet(
  owner: FavoriteRelaysOwner,
  name: string,
  urls: string[],
): Promise<void> {
  const relayUrls = normalizeUrls(urls).filter(isWebsocketUrl);
  // The same owner, name and relays count as the same attempt. Another name or relay starts a set
  // of its own.
  const key = JSON.stringify([owner.pubkey, name, relayUrls]);
  const id = unpublishedIds.get(key) ?? randomString();
  // Kept before publishing, because an attempt can fail after some relay has already taken the
  // event; the next one then replaces that event under the same id.
  unpublishedIds.set(key, id);
  const event = await owner.publish(createRelaySetDraftEvent({ id, name, relayUrls }));
  owner.checkAccount();
  await addRelaySets(owner, [event]);
  // Forgotten only when the list names the set as well. From then on the same name and relays make
  // a new set.
  unpublishedIds.delete(key);
}

/** The caller has changed what was on view; only that difference goes into the newest version. */
export async function updateRelaySet(owner: FavoriteRelaysOwner, wanted: RelaySet): Promise<void> {
  const { pubkey, checkAccount, publish, showRelaySet, shownRelaySets } = owner;
  // What the user saw when editing. If the set wasn't on view, the newest version takes its place
  // and the wanted name and relays win outright.
  const shown = shownRelaySets.find(({ id }) => id === wanted.id);
  await clientService.changeOwnEvent({
    pubkey,
    kind: Relaysets,
    d: wanted.id,
    change: (event) => {
      const newest = event ? parseRelaySet(event) : wanted;
      const before = shown ?? newest;
      // With A, B shown, A, C wanted and A, B, D published, the relays become A, C, D: B goes, C
      // comes and D from elsewhere stays. The name follows the same rule and changes only if the
      // user changed it.
      const draft = createRelaySetDraftEvent(
        {
          id: wanted.id,
          name: wanted.name === before.name ? newest.name : wanted.name,
          relayUrls: applyDifference(newest.relayUrls, before.relayUrls, normalizeUrls(wanted.relayUrls)),
        },
        event?.content,
      );
      const otherTags = event?.tags.filter(([name = ""]) => !["d", "title", "relay"].includes(name)) ?? [];
      return { ...draft, tags: [...draft.tags, ...otherTags] };
    },
    save: async (draft) => {
      checkAccount();
      // The favourites list needs no new version, since the set keeps its id and thus its
      // coordinate.
      showRelaySet(await indexedDbService.putReplaceableEvent(await publish(draft)));
    },
  });
}
