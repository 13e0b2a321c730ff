/*
 * Runs the list operations against real stores and an `Api` whose answers the tests give. A test
 * seeds the stores with copies of a list, awaits an operation and then compares the requests that
 * went out, or what the stores show, with what is expected. Where a later answer must not undo a
 * change, the same setup also goes to the list loaders, which then load data that is behind.
 * Answers held back and requests that fail once stand for slow and lost replies.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ListView, PinnedItem, PostView, PreferenceRecord, Profile } from "../../core/wire.ts";
import type { LoaderDeps } from "../requests/deps.ts";
import {
  createOutage,
  createRefusal,
  HeldAnswers,
  makePost,
  makeProfile,
  settle,
} from "../requests/fixture.ts";
import { createListLoaders } from "../requests/listLoaders.ts";
import { setUpMutations } from "./fixture.ts";
import { createListMutations } from "./lists.ts";

const me: Profile = makeProfile("did:plc:me");
/**
 * The last segment, `1`, is the record key that deleting and rewriting the list are expected to
 * send.
 */
const listUri = "at://did:plc:me/app.bsky.graph.list/1";
/**
 * Has no mute or block in `viewer`, and `me` as its creator, so that changes also reach the lists
 * kept under that account's did.
 */
const list: ListView = {
  uri: listUri,
  cid: "cid",
  name: "Friends",
  purpose: "app.bsky.graph.defs#curatelist",
  creator: me,
  indexedAt: "2026-01-01T00:00:00.000Z",
  viewer: {},
};
const itemUri = (rkey: number | string) => `at://did:plc:me/app.bsky.graph.listitem/${rkey}`;

// A failed mute, block or unpinning is logged, which would clutter the output. Restoring the mocks
// afterwards also lifts spies that a single test sets, such as the one on `console.warn`.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("deleting a list", () => {
  const savedFeeds: PreferenceRecord = {
    $type: "app.bsky.actor.defs#savedFeedsPrefV2",
    items: [{ id: "1", type: "list", value: listUri, pinned: true }],
  };
  // The stores start with the list in four places: under its uri, among its creator's lists, in an
  // account's memberships and among the pinned items. Operations given in `api` replace the ones
  // set up here.
  function setUp(api: object = {}) {
    // These 25 items and the list itself make 26 deletions, which takes three calls at ten writes
    // a call.
    const records = Array.from({ length: 25 }, (_, index) => ({
      uri: itemUri(index),
      value: { list: listUri },
    }));
    // An item of another list, which the scan has to pass over; deleting it too would make 27
    // writes.
    const other = { uri: itemUri("other"), value: { list: "at://other" } };
    const applyWrites = vi.fn(async (_writes: { rkey: string }[]) => {});
    // The first page holds the foreign item and items 0 to 8, the second items 9 to 24. A scan
    // that ignored the cursor would find 9 of the 25.
    const getListItems = vi.fn(async ({ cursor }: { cursor?: string }) =>
      cursor ? { records: records.slice(9) } : { records: [other, ...records.slice(0, 9)], cursor: "next" },
    );
    const setup = setUpMutations({ api: { applyWrites, getListItems, ...api }, preferences: [savedFeeds] });
    const { dataStore } = setup;
    dataStore.$lists.set(listUri, list);
    dataStore.$actorLists.set(me.did, { lists: [list], cursor: null });
    dataStore.$listsWithMembershipByActor.set("did:plc:a", { listsWithMembership: [{ list }], cursor: null });
    dataStore.setPinnedItems([{ type: "list", data: list }] satisfies PinnedItem[]);
    return { ...setup, applyWrites, operations: createListMutations(setup) };
  }

  it("deletes its items first, forgets it everywhere and unpins it", async () => {
    const { operations, applyWrites, dataStore, server } = setUp();
    await operations.deleteList(list);
    const calls = applyWrites.mock.calls.map(([writes]) => writes);
    expect(calls.map((writes) => writes.length)).toEqual([10, 10, 6]);
    expect(calls.at(-1)?.at(-1)).toEqual({
      $type: "com.atproto.repo.applyWrites#delete",
      collection: "app.bsky.graph.list",
      rkey: "1",
    });
    expect(dataStore.$lists.get(listUri)).toBeNull();
    expect(dataStore.$actorLists.get(me.did)?.lists).toEqual([]);
    expect(dataStore.$listsWithMembershipByActor.get("did:plc:a")?.listsWithMembership).toEqual([]);
    expect(dataStore.$pinnedItems.get()).toEqual([]);
    // Unpinning keeps the saved feed in the preferences and only turns off `pinned`.
    expect(server.preferences).toMatchObject([{ items: [{ value: listUri, pinned: false }] }]);
  });

  it("is done although the preferences can't be read, and not done when a deletion fails", async () => {
    const away = () => Promise.reject(new Error("away"));
    const unread = setUp({ getPreferences: away });
    vi.useFakeTimers();
    // Not awaited yet: the deletion may wait on timers, and under fake timers these stand still
    // until they are run below.
    const deleting = unread.operations.deleteList(list);
    vi.spyOn(console, "warn").mockImplementation(() => {});
    await vi.runAllTimersAsync();
    await deleting;
    vi.useRealTimers();
    expect(unread.dataStore.$lists.get(listUri)).toBeNull();

    // A plain `Error` is no `ApiError`, so `isDeletedAlready` answers false without a lookup, and
    // the deletion throws before it changes anything in the stores.
    const refused = setUp({ applyWrites: away });
    await expect(refused.operations.deleteList(list)).rejects.toThrow("away");
    expect(refused.dataStore.$lists.get(listUri)).toBe(list);
  });

  it("is done when an earlier try, whose answer was lost, has deleted it", async () => {
    // No items are left, so the list's own deletion is the single write. It is refused,
    // `findRecord` then answers `null`, and that counts as done.
    const setup = setUp({
      getListItems: async () => ({ records: [] }),
      applyWrites: () => Promise.reject(createRefusal(500)),
      findRecord: async () => null,
    });
    await setup.operations.deleteList(list);
    expect(setup.dataStore.$lists.get(listUri)).toBeNull();
  });
});

describe("creating and editing a list", () => {
  it("puts the new list first among the user's", async () => {
    const createListRecord = vi.fn(async () => ({ uri: "at://new", cid: "new" }));
    const setup = setUpMutations({ api: { createListRecord } });
    setup.dataStore.$actorLists.set(me.did, { lists: [list], cursor: null });
    // The creator in the new view is put together from the did, the handle, and the display name
    // and avatar where defined, so `blurLabel` doesn't get into it.
    const created = await createListMutations(setup).createList({
      currentUser: { ...me, blurLabel: null },
      purpose: "app.bsky.graph.defs#modlist",
      name: "Spam",
    });
    expect(created).toMatchObject({
      uri: "at://new",
      name: "Spam",
      creator: me,
      listItemCount: 0,
      viewer: {},
    });
    expect(setup.dataStore.$actorLists.get(me.did)?.lists).toEqual([created, list]);
  });

  it("keeps the record's other members and drops facets of the old description", async () => {
    // `createdAt` isn't among the changes and has to survive the write. The facets go because
    // "new" differs from "old" and has no links or people in it.
    const value = { name: "Friends", description: "old", descriptionFacets: [1], createdAt: "then" };
    const putListRecord = vi.fn(async () => {});
    const setup = setUpMutations({
      api: { putListRecord, getListRecord: async () => ({ value, cid: "read" }) },
    });
    await createListMutations(setup).updateList(list, { description: "new", removeAvatar: true });
    const record = { name: "Friends", description: "new", createdAt: "then" };
    // "read" is the cid that came with the record. It goes back with the record that was built on
    // that reading.
    expect(putListRecord).toHaveBeenCalledExactlyOnceWith("1", record, "read");
    // A removed avatar becomes an empty string in the view, which overrides the old address when
    // the change is merged in.
    expect(setup.dataStore.$lists.get(listUri)).toEqual({
      ...list,
      description: "new",
      descriptionFacets: [],
      avatar: "",
    });
  });

  it("shows what another device has changed meanwhile, and what it changes next", async () => {
    // The name comes from the record just read and the description from the edit, and both are
    // shown. Only the description is held against later answers, since the name wasn't edited
    // here.
    const value = { name: "Changed on the phone", description: "old" };
    const setup = setUpMutations({
      api: { putListRecord: async () => {}, getListRecord: async () => ({ value, cid: "read" }) },
    });
    await createListMutations(setup).updateList(list, { description: "new" });
    expect(setup.dataStore.$lists.get(listUri)).toMatchObject({ name: value.name, description: "new" });
    // This answer brings a newer name and no description: the name is taken over, while the edited
    // description is put back in.
    const next = setup.dataStore.setList({ ...list, name: "Changed again" });
    expect(next).toMatchObject({ name: "Changed again", description: "new" });
  });

  it("finds the links and people of a new description", async () => {
    const putListRecord = vi.fn(async (_rkey: string, _record: object) => {});
    const setup = setUpMutations({
      api: { putListRecord, getListRecord: async () => ({ value: { name: "Friends" }, cid: "read" }) },
    });
    await createListMutations(setup).updateList(list, { description: "Ask @ana.com, see example.com" });
    const descriptionFacets = [
      {
        index: { byteStart: 18, byteEnd: 29 },
        features: [{ $type: "app.bsky.richtext.facet#link", uri: "https://example.com" }],
      },
      {
        index: { byteStart: 4, byteEnd: 12 },
        features: [{ $type: "app.bsky.richtext.facet#mention", did: "did:web:ana.com" }],
      },
    ];
    expect(putListRecord.mock.lastCall?.[1]).toMatchObject({ descriptionFacets });
    expect(setup.dataStore.$lists.get(listUri)).toMatchObject({ descriptionFacets });
  });

  it("keeps the links of a description that comes back unchanged with a new name", async () => {
    // The facet `1` is nothing that a search of the text could give, so finding it in the written
    // record shows that the old facets were kept.
    const value = { name: "Friends", description: "see example.com", descriptionFacets: [1] };
    const putListRecord = vi.fn(async () => {});
    const setup = setUpMutations({
      api: { putListRecord, getListRecord: async () => ({ value, cid: "read" }) },
    });
    const shown = { ...list, ...value } as unknown as ListView;
    const { $actorLists, $pinnedItems } = setup.dataStore;
    // `$lists` has no entry yet, so `changeList` starts from the list passed in and then replaces
    // the copies set here.
    $actorLists.set(list.creator.did, { lists: [shown], cursor: null });
    $pinnedItems.set([{ type: "list", data: shown }]);
    await createListMutations(setup).updateList(shown, { name: "Pals", description: value.description });
    expect(putListRecord).toHaveBeenCalledExactlyOnceWith("1", { ...value, name: "Pals" }, "read");
    const renamed = { ...shown, name: "Pals" };
    expect(setup.dataStore.$lists.get(listUri)).toEqual(renamed);
    // Wherever a copy of it is shown.
    expect($actorLists.get(list.creator.did)?.lists).toEqual([renamed]);
    expect($pinnedItems.get()).toEqual([{ type: "list", data: renamed }]);
    // Also when the next answer doesn't know of it yet.
    expect(setup.dataStore.setList(shown)).toEqual(renamed);
  });
});

describe("members", () => {
  it("are listed once and marked with the list that they are on", async () => {
    const deleteListItemRecord = vi.fn(async () => {});
    const setup = setUpMutations({
      api: { createListItemRecord: async () => ({ uri: itemUri(1) }), deleteListItemRecord },
    });
    const { dataStore } = setup;
    const operations = createListMutations(setup);
    const member: Profile = makeProfile("did:plc:a");
    // The cursor has to come through the changes, or the members after this page could no longer
    // be loaded.
    dataStore.$listMembers.set(listUri, { items: [], cursor: "next" });
    dataStore.$listsWithMembershipByActor.set(member.did, { listsWithMembership: [{ list }], cursor: null });
    // Reads the store anew at each call, because the operations replace the stored page instead of
    // changing it in place.
    const membership = () =>
      dataStore.$listsWithMembershipByActor.get(member.did)?.listsWithMembership[0]?.listItem;
    await operations.addProfileToList(member, list);
    // The second call gets the same item uri. The member is found among the items by did, so the
    // page doesn't grow.
    await operations.addProfileToList(member, list);
    expect(dataStore.$listMembers.get(listUri)).toEqual({
      items: [{ uri: itemUri(1), subject: member }],
      cursor: "next",
    });
    expect(membership()?.uri).toBe(itemUri(1));
    await operations.removeProfileFromList(member, list, itemUri(1));
    expect(dataStore.$listMembers.get(listUri)).toEqual({ items: [], cursor: "next" });
    expect(membership()).toBeUndefined();
  });

  it("stay marked when the next answer doesn't know of it yet, so that nobody puts them on twice", async () => {
    const setup = setUpMutations({
      api: {
        // The write succeeds, yet the memberships come back without the item, as from a view that
        // lags behind.
        createListItemRecord: async () => ({ uri: itemUri(1) }),
        getListsWithMembership: async () => ({ listsWithMembership: [{ list }] }),
      },
    });
    await createListMutations(setup).addProfileToList(makeProfile("did:plc:a"), list);
    // Nothing was loaded for this account before, so the mark can come only from the change
    // remembered for it, not from a page that was patched earlier.
    await createListLoaders(setup as unknown as LoaderDeps).loadListsWithMembershipForActor("did:plc:a");
    expect(setup.dataStore.$listsWithMembershipByActor.get("did:plc:a")).toMatchObject({
      listsWithMembership: [{ listItem: { uri: itemUri(1) } }],
    });
  });
});

it("holds against answers that were given without knowing of it", async () => {
  // This uri ends in `10` where that of the remaining list ends in `1`, so a comparison by prefix
  // would take one for the other.
  const gone: ListView = { ...list, uri: `${listUri}0` };
  const item = (did: string) => ({ uri: itemUri(did), subject: makeProfile(did) });
  const setup = setUpMutations({
    api: {
      createListRecord: async () => ({ uri: "at://new", cid: "new" }),
      createListItemRecord: async () => ({ uri: itemUri("a") }),
      deleteListItemRecord: async () => {},
      getListItems: async () => ({ records: [] }),
      applyWrites: async () => {},
      // This answer and the next are behind: they still give `gone` and member `b`, and know
      // neither the new list nor member `a`.
      getActorLists: async () => ({ lists: [list, gone] }),
      getList: async () => ({ list, items: [item("b")] }),
    },
  });
  const operations = createListMutations(setup);
  // The four writes are finished before the loaders run, so the answers arrive after the changes
  // that they don't know of.
  await operations.createList({ currentUser: me, purpose: list.purpose, name: "New" });
  await operations.deleteList(gone);
  await operations.addProfileToList(makeProfile("a"), list);
  await operations.removeProfileFromList(makeProfile("b"), list, itemUri("b"));
  const loaders = createListLoaders(setup as unknown as LoaderDeps);
  await loaders.loadActorLists(me.did, { reload: true });
  await loaders.loadListMembers(listUri, { reload: true });
  const { $actorLists, $listMembers } = setup.dataStore;
  // The new list is put in front and the deleted one is filtered out again, while the list that
  // still exists stays.
  expect($actorLists.get(me.did)?.lists.map(({ uri }) => uri)).toEqual(["at://new", listUri]);
  expect($listMembers.get(listUri)?.items.map(({ subject }) => subject.did)).toEqual(["a"]);
});

it("keeps the mute of a moderation list that is blocked meanwhile", async () => {
  // Holds back the answer to the mute, so that the block is asked for while the mute is still
  // under way.
  const mutes = new HeldAnswers<object>();
  const setup = setUpMutations({
    api: { muteModList: mutes.ask, blockModList: async () => ({ uri: "at://block" }) },
  });
  const operations = createListMutations(setup);
  // Both share the queue key of the list, so the block runs after the mute is stored. Both also
  // get the same `list` with an empty `viewer`; merging into that instead of the stored one would
  // lose `muted`.
  const both = [operations.muteModList(list), operations.blockModList(list)];
  mutes.release(0, {});
  await Promise.all(both);
  expect(setup.dataStore.$lists.get(listUri)?.viewer).toEqual({ muted: true, blocked: "at://block" });
  // Nothing asks the server: `unblockModList` isn't there.
  await operations.unblockModList(list);
});

it.each(["mute", "block"] as const)(
  "reaches the posts of those on a list with a %s, and lifts it",
  async (relation) => {
    const blocked = "at://did:plc:me/app.bsky.graph.listblock/1";
    const setup = setUpMutations({
      api: {
        muteModList: async () => {},
        unmuteModList: async () => {},
        blockModList: async () => ({ uri: blocked }),
        unblockModList: async () => {},
      },
    });
    const { dataStore } = setup;
    const { muteModList, unmuteModList, blockModList, unblockModList } = createListMutations(setup);
    const posts = ["a/1", "b/1"].map((name) => makePost(name));
    dataStore.setPosts(posts);
    const subject = makeProfile("did:plc:a");
    // Accounts are reached only as far as the members are loaded. `did:plc:a` is on this page, so
    // the post `a/1` changes and `b/1` stays as it is.
    dataStore.$listMembers.set(listUri, { items: [{ uri: itemUri(1), subject }], cursor: null });
    // Either relation counts, so the same expectations serve for the mute and the block.
    const read = () =>
      posts.map(({ uri }) => {
        const { viewer } = (dataStore.$posts.get(uri) as PostView).author;
        return Boolean(viewer?.muted || viewer?.blocking);
      });
    await (relation === "mute" ? muteModList : blockModList)(list);
    expect(read()).toEqual([true, false]);
    // Lifting a block takes the block's uri from the list passed in and does nothing without one;
    // lifting a mute needs just the list's own uri.
    await (relation === "mute" ? unmuteModList : unblockModList)({ ...list, viewer: { blocked } });
    expect(read()).toEqual([false, false]);
  },
);

it("blocks a moderation list once, however often it is asked for", async () => {
  const blocks = new HeldAnswers<object>();
  const operations = createListMutations(setUpMutations({ api: { blockModList: blocks.ask } }));
  // Both calls come before an answer. The second waits in the queue and then finds `blocked` in
  // the store, so it sends no request.
  const both = [operations.blockModList(list), operations.blockModList(list)];
  // A block first looks for one made elsewhere, so its request goes out some steps later. Without
  // this wait there might be nothing to release yet.
  await settle();
  blocks.release(0, { uri: "at://block" });
  await Promise.all(both);
  expect(blocks.count).toBe(1);
});

it("asks once more where an answer got lost, rather than call failed what is done", async () => {
  // The first call of such a mock rejects with an outage, and later calls give `answer`.
  const loseFirst = (answer?: object) => vi.fn(async () => answer).mockRejectedValueOnce(createOutage());
  const api = {
    createListRecord: loseFirst({ uri: "at://new", cid: "new" }),
    createListItemRecord: loseFirst({ uri: itemUri(1) }),
    deleteListItemRecord: loseFirst(),
    muteModList: loseFirst(),
    unmuteModList: loseFirst(),
    blockModList: loseFirst({ uri: "at://block" }),
    unblockModList: loseFirst(),
    putListRecord: loseFirst(),
  };
  // Kept out of `api`, whose requests are counted below: an update needs it on both tries, but it
  // isn't one of the writes whose answer gets lost.
  const getListRecord = async () => ({ value: {}, cid: "read" });
  const operations = createListMutations(setUpMutations({ api: { ...api, getListRecord } }));
  const member = makeProfile("did:plc:a");
  await operations.createList({ currentUser: me, purpose: list.purpose, name: "New" });
  await operations.addProfileToList(member, list);
  await operations.removeProfileFromList(member, list, itemUri(1));
  await operations.muteModList(list);
  await operations.unmuteModList(list);
  await operations.blockModList(list);
  // The block has to be named, or the operation would return before it sends a request.
  await operations.unblockModList({ ...list, viewer: { blocked: "at://block" } });
  await operations.updateList(list, { name: "Pals" });
  // Two calls are the lost one and the one that succeeds. One would mean that nothing was tried
  // again, three that a finished write was repeated.
  for (const request of Object.values(api)) expect(request).toHaveBeenCalledTimes(2);
});

it("takes over what another device has made since, and takes it away with one press", async () => {
  // Plays the account's server, with a block and a list item that the stores here don't know of.
  const records = new Set(["at://block/phone", "at://item/phone"]);
  // Deleting a uri that isn't in the set changes nothing, so the set gets empty only through
  // requests that name the phone's records.
  const remove = vi.fn(async (uri: string) => records.delete(uri));
  const setup = setUpMutations({
    api: {
      findRecord: async (uri: string) => (records.has(uri) ? { uri, cid: "cid" } : null),
      // This view and the memberships below name the phone's records, which is how the operations
      // can find them.
      getList: async () => ({ list: { ...list, viewer: { blocked: "at://block/phone" } } }),
      getListsWithMembership: async () => ({
        listsWithMembership: [{ list, listItem: { uri: "at://item/phone" } }],
      }),
      unblockModList: remove,
      deleteListItemRecord: remove,
    },
  });
  const operations = createListMutations(setup);
  const member = makeProfile("did:plc:a");
  // Nothing is made: no operation for that is there.
  await operations.blockModList(list);
  await operations.addProfileToList(member, list);
  expect(setup.dataStore.$lists.get(listUri)?.viewer?.blocked).toBe("at://block/phone");
  // The uris passed here and in the next call are out of date. The current ones have to be looked
  // up, so that a single call removes what the phone has made.
  await operations.unblockModList({ ...list, viewer: { blocked: "at://block/old" } });
  await operations.removeProfileFromList(member, list, "at://item/old");
  expect([...records]).toEqual([]);
});
