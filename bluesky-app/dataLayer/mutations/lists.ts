/*
 * Writes lists, their members, and the mutes and blocks of moderation lists, and keeps the stores
 * in step. An operation waits for the server before it patches the copies in `dataStore`;
 * `writeForCertain` may call its function again after a lost answer, so what it is given has to
 * bear repetition. Changes that later answers could undo are also added to the recent changes in
 * `dataStore`. Mutes and blocks run through `queue`, one at a time for a list, and also change the
 * loaded members' viewer state.
 */
import { getRKey } from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import { batch, getCurrentTimestamp, loadModule } from "../../core/utils.ts";
import type { Facet, ListItemView, ListView, ListWithMembership, Profile } from "../../core/wire.ts";
import { ApiError } from "../../network/api.ts";
import type { ItemsChange, ListChange } from "../dataStore.ts";
import { writeForCertain } from "../writeForCertain.ts";
import { changeAccounts, changeEntry, type MutationDeps } from "./deps.ts";
import { withoutClientMarks } from "./profiles.ts";
import { changedImageUrl, changeImage, definedMembers } from "./records.ts";
import { deleteNewest, findMadeElsewhere } from "./relations.ts";

type Viewer = NonNullable<Profile["viewer"]>;
type ListViewBasic = NonNullable<Viewer["mutedByList"]>;

const LIST_COLLECTION = "app.bsky.graph.list";
const LIST_ITEM_COLLECTION = "app.bsky.graph.listitem";
/**
 * At 100 records a page, a scan ends after at most 10,000 list items.
 */
const MAX_ITEM_PAGES = 100;
/** The server gives no more at once. */
const MAX_LISTS = 100;
/** The account's server takes no more writes at once. */
const WRITES_PER_CALL = 10;

export interface NewList {
  currentUser: Profile;
  purpose: ListView["purpose"];
  name: string;
  description?: string;
  avatarBlob?: Blob | null;
  /** What is asked for again under the same key, after a failure, is the same list. */
  rkey?: string;
}
/**
 * A name or description left out stays as it is in the record. An empty `description` is not the
 * same as none: it replaces the old text.
 */
export interface ListChanges {
  name?: string;
  description?: string;
  avatarBlob?: Blob | null;
  removeAvatar?: boolean;
}

/** Lists, who is on them, and the moderation lists that the user follows. */
export function createListMutations(deps: MutationDeps) {
  const { api, dataStore, identityResolver, preferencesProvider, queue } = deps;
  const { $lists, $listMembers, $actorLists, $listsWithMembershipByActor } = dataStore;

  // What changes here holds for a while against answers that don't know of it.

  function changeMembers(listUri: string, change: ItemsChange<ListItemView>): void {
    // The change is remembered as well as applied, so it has to be a function that can run again
    // on other pages. The `true` below says that the stored page begins at the start, where
    // additions belong.
    dataStore.recentMemberChanges.add(listUri, change);
    changeEntry($listMembers, listUri, (page) => ({ ...page, items: change(page.items, true) }));
  }

  // The key is the creator's did, not the uri of a list, because `$actorLists` keeps a page of
  // lists for an account.
  function changeListsOf(creatorDid: string, change: ItemsChange<ListView>): void {
    dataStore.recentListsChanges.add(creatorDid, change);
    changeEntry($actorLists, creatorDid, (page) => ({ ...page, lists: change(page.lists, true) }));
  }

  // Marks a person as on one list or, with `null`, as not on it. It changes entries that are there
  // and adds none, so a list that the page lacks stays out.
  function _patchListMembershipForActor(did: string, listUri: string, membership: ListItemView | null): void {
    const change: ItemsChange<ListWithMembership> = (entries) =>
      entries.map((entry) => {
        if (entry.list.uri !== listUri) return entry;
        // The old item is taken out instead of being set to undefined, so an entry without a
        // membership has no `listItem` key.
        const { listItem: _, ...rest } = entry;
        return membership ? { ...rest, listItem: membership } : rest;
      });
    dataStore.recentMembershipChanges.add(did, change);
    changeEntry($listsWithMembershipByActor, did, (page) => ({
      ...page,
      listsWithMembership: change(page.listsWithMembership, true),
    }));
  }

  // The request names no list, so the user's items of other lists come along too and are sorted
  // out here by `value.list`.
  async function findListItemUris(listUri: string): Promise<string[]> {
    const uris: string[] = [];
    let cursor: string | undefined;
    for (let page = 0; page < MAX_ITEM_PAGES; page++) {
      const answer = await api.getListItems({ limit: 100, ...(cursor ? { cursor } : {}) });
      for (const record of answer.records) if (record.value.list === listUri) uris.push(record.uri);
      cursor = answer.cursor;
      if (!cursor) return uris;
    }
    // At the limit, the uris found so far are returned and the caller goes on with them.
    console.warn(`deleteList: stopped scanning listitems after ${MAX_ITEM_PAGES} pages`);
    return uris;
  }

  /** Servers refuse to delete what an earlier try has deleted, whose answer was lost. */
  async function isDeletedAlready(listUri: string, error: unknown): Promise<boolean> {
    // For an error of another kind no lookup is made, and the caller throws it on.
    if (!(error instanceof ApiError)) return false;
    // A failed lookup gives `undefined`, which differs from `null`: the list counts as deleted
    // only when the answer is that there is no such record.
    const found = await api.findRecord(listUri).catch(() => undefined);
    return found === null;
  }

  /**
   * Stores what the server has confirmed. The creator's lists and the home tabs hold copies, which would go on showing
   * the old name. `held` is what holds against answers that don't know of it, where that is less.
   */
  function changeList(list: ListView, change: ListChange, held = change): void {
    const { uri } = list;
    dataStore.recentListChanges.add(uri, held);
    // Starts from the stored list, which may hold changes made after the caller got `list`; the
    // argument serves when nothing is stored. `untrack` keeps the read from becoming a dependency
    // of a surrounding computation.
    const changed = change(untrack(() => $lists.get(uri)) ?? list);
    $lists.set(uri, changed);
    const creatorDid = changed.creator?.did;
    if (creatorDid) {
      changeEntry($actorLists, creatorDid, (collection) => ({
        ...collection,
        lists: collection.lists.map((other) => (other.uri === uri ? changed : other)),
      }));
    }
    const pinnedItems = untrack(() => dataStore.$pinnedItems.get());
    // Without a pin of this list, the pinned items aren't written at all.
    if (!pinnedItems?.some((item) => item.data.uri === uri)) return;
    dataStore.setPinnedItems(
      pinnedItems.map((item) =>
        item.type === "list" && item.data.uri === uri ? { ...item, data: changed } : item,
      ),
    );
  }

  function forgetList(list: Pick<ListView, "uri"> & { creator?: { did?: string } }): void {
    const { uri } = list;
    // The uri keeps an entry of `null`, which marks the list as gone.
    $lists.set(uri, null);
    $listMembers.set(uri, null);
    const creatorDid = list.creator?.did;
    // Goes through `changeListsOf`, so that an answer which still has the list doesn't bring it
    // back.
    if (creatorDid) changeListsOf(creatorDid, (lists) => lists.filter((other) => other.uri !== uri));
    // The list can stand in the memberships of any account that was loaded, so all of them are
    // searched. The keys are copied first, because entries are replaced during the loop.
    for (const did of untrack(() => [...$listsWithMembershipByActor.keys()])) {
      changeEntry($listsWithMembershipByActor, did, (collection) => {
        const left = collection.listsWithMembership?.filter((entry) => entry.list.uri !== uri);
        // Equal lengths mean that the list wasn't there, and the account's entry then stays the
        // same object.
        return left?.length === collection.listsWithMembership?.length
          ? collection
          : { ...collection, listsWithMembership: left };
      });
    }
    const pinnedItems = untrack(() => dataStore.$pinnedItems.get());
    if (pinnedItems?.some((item) => item.data.uri === uri)) {
      dataStore.setPinnedItems(pinnedItems.filter((item) => item.data.uri !== uri));
    }
  }

  /** What people on the list have written goes or comes back at once, as far as it is known who they are. */
  function changeLoadedMembers(
    { $type: _, ...list }: ListView,
    change: (viewer: Viewer, byList: ListViewBasic) => Viewer,
  ): void {
    // Users can be on such a list themselves; their own account is left out and isn't shown as
    // muted or blocked.
    const ownDid = untrack(() => dataStore.$currentUser.get())?.did;
    const members = untrack(() => $listMembers.get(list.uri))?.items ?? [];
    const dids = members.map(({ subject }) => subject.did).filter((did) => did !== ownDid);
    changeAccounts(deps, dids, (view) => {
      const { viewer = {} } = view;
      // `change` hands back the same `viewer` when it has nothing to do, and this comparison by
      // identity then leaves the view untouched.
      const changed = change(viewer, list);
      return changed === viewer ? view : { ...view, viewer: changed };
    });
  }

  /** Moderation lists have no pending look: the view changes with the answer. */
  async function changeModList(list: ListView, write: () => Promise<ListView["viewer"]>): Promise<void> {
    try {
      // A mute and a block of the same list share this key, so the second starts after the first
      // is stored and builds on it.
      await queue.run(`modlist-${list.uri}`, async () => {
        const viewer = await writeForCertain(write);
        // `viewer` holds just what the write has settled: `{ muted: true }` is laid over the
        // stored state, and a `blocked` there stays.
        changeList(list, (latest) => ({ ...latest, viewer: { ...latest.viewer, ...viewer } }));
      });
    } catch (error) {
      console.error(error);
      throw error;
    }
  }

  // The block is read from the list's own view. The members that come along aren't used, hence the
  // limit of 1.
  const findNewestBlock = async (listUri: string) =>
    (await api.getList(listUri, { limit: 1 })).list.viewer?.blocked;

  /** Among the lists that come with one answer; few people have more. */
  async function findNewestItem(listUri: string, did: string): Promise<string | undefined> {
    const { listsWithMembership } = await api.getListsWithMembership(did, { limit: MAX_LISTS });
    // Gives `undefined` both when the list isn't in the answer and when the person isn't on it.
    return listsWithMembership.find(({ list }) => list.uri === listUri)?.listItem?.uri;
  }

  /** Every client draws only the links that stand in the record. */
  async function findFacets(description: string | undefined): Promise<Facet[]> {
    // An empty text has no links, so the module that finds them needn't be loaded.
    if (!description) return [];
    const { getFacetsFromText } = await loadModule(() => import("../../core/richText/facetHelpers.ts"));
    return getFacetsFromText(description, identityResolver);
  }

  return {
    async createList({
      currentUser,
      purpose,
      name,
      description,
      avatarBlob,
      rkey,
    }: NewList): Promise<ListView> {
      // Uploaded outside `writeForCertain`, so that a second try for the record uses the same
      // blob.
      const avatar = avatarBlob ? await api.uploadBlob(avatarBlob) : null;
      const descriptionFacets = await findFacets(description);
      // Taken once, so that a repeated request carries the same record.
      const createdAt = getCurrentTimestamp();
      const record = {
        purpose,
        name,
        description,
        ...(descriptionFacets.length > 0 ? { descriptionFacets } : {}),
        createdAt,
        ...(avatar ? { avatar } : {}),
      };
      const { uri, cid } = await writeForCertain(() => api.createListRecord(record, rkey));
      const creator = definedMembers({
        displayName: currentUser.displayName,
        avatar: currentUser.avatar,
      });
      const avatarUrl = changedImageUrl("avatar", currentUser.did, { image: avatar });
      const list: ListView = {
        $type: "app.bsky.graph.defs#listView",
        uri,
        cid,
        name,
        purpose,
        description,
        descriptionFacets,
        ...(avatarUrl ? { avatar: avatarUrl } : {}),
        creator: { did: currentUser.did, handle: currentUser.handle, ...creator },
        indexedAt: createdAt,
        listItemCount: 0,
        viewer: {},
      };
      $lists.set(uri, list);
      // The app view may not know the list yet, and people can be put on it at once.
      $listMembers.set(uri, { items: [], cursor: null });
      // The list goes in front of the first page only, and only while that lacks it. Once the
      // server knows the list, its answer has it already and it would otherwise appear twice.
      changeListsOf(currentUser.did, (lists, isStart) =>
        !isStart || lists.some((other) => other.uri === uri) ? lists : [list, ...lists],
      );
      return list;
    },

    async updateList(list: ListView, changes: ListChanges): Promise<void> {
      const { name, description, avatarBlob, removeAvatar } = changes;
      const rkey = getRKey(list);
      const avatar = { image: avatarBlob ? await api.uploadBlob(avatarBlob) : null, remove: removeAvatar };
      // Reading, changing and writing are repeated together: a second try starts from the record
      // as it is then, with its current `cid`, and doesn't write back an outdated one.
      const saved = await writeForCertain(async () => {
        const { value, cid } = await api.getListRecord(rkey);
        const record = { ...value, ...definedMembers({ name, description }) };
        // Links and mentions point into the old text, which a form hands back also when only the name has changed.
        const isRewritten = description !== undefined && description !== (value?.description ?? "");
        // With "see example.com" handed back unchanged beside a new name, the stored facets are
        // kept without a search. Another text gets facets of its own, and where it has none the
        // member is deleted.
        const descriptionFacets = isRewritten ? await findFacets(description) : value?.descriptionFacets;
        if (descriptionFacets?.length) record.descriptionFacets = descriptionFacets;
        else delete record.descriptionFacets;
        changeImage(record, "avatar", avatar);
        await api.putListRecord(rkey, record, cid ?? null);
        return record;
      });

      const descriptionFacets = saved.descriptionFacets ?? [];
      // Facets are included only along with a description, because they are positions in that text
      // and have to be held together with it.
      const edited = definedMembers({
        name,
        description,
        descriptionFacets: description === undefined ? undefined : descriptionFacets,
        avatar: changedImageUrl("avatar", list.creator?.did, avatar),
      });
      // Another device may have changed what stays as it was here, and may change it again at any time.
      const texts = definedMembers({
        name: saved.name,
        description: saved.description ?? "",
        descriptionFacets,
      });
      // After an edit of the description alone, the saved name is shown at once, but it isn't
      // among what is held, so a later answer may replace it.
      changeList(
        list,
        (latest) => ({ ...latest, ...texts, ...edited }),
        (latest) => ({ ...latest, ...edited }),
      );
    },

    async deleteList(list: Pick<ListView, "uri"> & { creator?: { did?: string } }): Promise<void> {
      // Collected before anything is deleted, so that the deletions don't disturb the paging.
      const itemUris = await findListItemUris(list.uri);
      const toDeletion = (collection: string) => (uri: string) => ({
        $type: "com.atproto.repo.applyWrites#delete" as const,
        collection,
        rkey: getRKey({ uri }),
      });
      // The list itself goes last: until then a failed deletion can be tried again.
      const writes = [
        ...itemUris.map(toDeletion(LIST_ITEM_COLLECTION)),
        toDeletion(LIST_COLLECTION)(list.uri),
      ];
      // Twelve items and the list make 13 writes, sent as 10 and then 3. The calls are made one
      // after another, as the list in the last one must not go before its items.
      for (const some of batch(writes, WRITES_PER_CALL)) {
        try {
          await api.applyWrites(some);
        } catch (error) {
          // If the list turns out to be gone, a refused batch doesn't end the loop and the next
          // one is still tried. Otherwise the error leaves here before the stores forget the list.
          if (!(await isDeletedAlready(list.uri, error))) throw error;
        }
      }
      forgetList(list);
      try {
        await preferencesProvider.changePreferences((preferences) =>
          preferences.isFeedPinned(list.uri) ? preferences.unpinFeed(list.uri) : preferences,
        );
      } catch (error) {
        // The list is gone all the same.
        console.error("Failed to unpin the deleted list", error);
      }
    },

    async addProfileToList(profile: Profile, list: Pick<ListView, "uri">): Promise<void> {
      // Lets an item that another device has made for this person be taken over instead of
      // creating a second one.
      const findNewest = () => findNewestItem(list.uri, profile.did);
      const { uri } = await writeForCertain(
        async () =>
          (await findMadeElsewhere(deps, findNewest)) ?? api.createListItemRecord(list.uri, profile.did),
      );
      const item = { uri, subject: withoutClientMarks(profile) };
      _patchListMembershipForActor(profile.did, list.uri, item);
      // Later pages are left alone, and a person who is already on the first page isn't added
      // again.
      changeMembers(list.uri, (items, isStart) =>
        !isStart || items.some(({ subject }) => subject.did === profile.did) ? items : [item, ...items],
      );
    },

    async removeProfileFromList(
      profile: Pick<Profile, "did">,
      list: Pick<ListView, "uri">,
      membershipUri: string,
    ): Promise<void> {
      const findNewest = () => findNewestItem(list.uri, profile.did);
      const remove = (uri: string) => api.deleteListItemRecord(uri);
      // `membershipUri` may be out of date; with `findNewest`, an item that another device has
      // made since can be reached too.
      await writeForCertain(() => deleteNewest(membershipUri, { remove, findNewest }));
      _patchListMembershipForActor(profile.did, list.uri, null);
      // Unlike an addition, this ignores where the page begins, since the person may be on a later
      // one.
      changeMembers(list.uri, (items) => items.filter(({ subject }) => subject.did !== profile.did));
    },

    muteModList: (list: ListView): Promise<void> =>
      changeModList(list, async () => {
        await api.muteModList(list.uri);
        // Accounts already muted keep their state, including what muted them, so that lifting this
        // mute later doesn't lift another.
        changeLoadedMembers(list, (viewer, mutedByList) =>
          viewer.muted ? viewer : { ...viewer, muted: true, mutedByList },
        );
        return { muted: true };
      }),
    unmuteModList: (list: ListView): Promise<void> =>
      changeModList(list, async () => {
        await api.unmuteModList(list.uri);
        // Lifts only the mutes that name this list. Whoever is muted directly or through another
        // list stays muted.
        changeLoadedMembers(list, (viewer) =>
          viewer.mutedByList?.uri === list.uri ? { ...viewer, muted: false, mutedByList: undefined } : viewer,
        );
        return { muted: false };
      }),
    /** Asked for again before the first answer, it stays one record: lifting the block deletes only one. */
    blockModList: (list: ListView): Promise<void> =>
      changeModList(list, async () => {
        // Read when its turn in the queue comes, so that a second call finds the uri which the
        // first has stored.
        const known = untrack(() => $lists.get(list.uri))?.viewer?.blocked;
        const madeElsewhere = known ? null : await findMadeElsewhere(deps, () => findNewestBlock(list.uri));
        // A block known here comes first, then one made elsewhere; a new record is created only
        // when there is neither.
        const blocked = known ?? (madeElsewhere ?? (await api.blockModList(list.uri))).uri;
        changeLoadedMembers(list, (viewer, blockingByList) =>
          viewer.blocking ? viewer : { ...viewer, blocking: blocked, blockingByList },
        );
        return { blocked };
      }),
    async unblockModList(list: ListView): Promise<void> {
      // Taken from the list passed in, not from the store. Without a uri there is nothing to
      // delete, and no request is sent.
      const blocked = list.viewer?.blocked;
      if (!blocked) return;
      await changeModList(list, async () => {
        const remove = (uri: string) => api.unblockModList(uri);
        await deleteNewest(blocked, { remove, findNewest: () => findNewestBlock(list.uri) });
        // Someone blocked directly, or through another list, doesn't have this list in
        // `blockingByList` and stays blocked.
        changeLoadedMembers(list, (viewer) =>
          viewer.blockingByList?.uri === list.uri
            ? { ...viewer, blocking: undefined, blockingByList: undefined }
            : viewer,
        );
        // The key has to be there with the value undefined: an empty object would leave the old
        // `blocked` in the merged viewer.
        return { blocked: undefined };
      });
    },

    _patchListMembershipForActor,
  };
}
