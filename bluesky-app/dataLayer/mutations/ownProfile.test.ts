/*
 * Checks what edits and pins write to the profile record and what the stores show of them. setUp
 * keeps one record in memory in place of the server, so a test can compare that record, the
 * arguments of putProfileRecord and the stores after an operation. The operations read the record
 * before they write it, which is why overriding getProfileRecord lets a test hold up or break a
 * write. The tests on pinning also look at patches, which have to cover the time until the store
 * itself has the change.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { FeedViewPost, ProfileRecord } from "../../core/wire.ts";
import {
  createOutage,
  createRefusal,
  HeldAnswers,
  makePost,
  makeProfile,
  settle,
} from "../requests/fixture.ts";
import { setUpMutations } from "./fixture.ts";
import { createOwnProfileMutations } from "./ownProfile.ts";

const me = makeProfile("did:plc:me", { displayName: "Me" });
const blob = (cid: string) =>
  ({ $type: "blob", ref: { $link: cid }, mimeType: "image/png", size: 1 }) as const;

/** The account's profile record as its server keeps it. */
function setUp(record: Partial<ProfileRecord> | null, api: object = {}) {
  // The number of writes makes the CID: the first read answers "cid0", a read after one write
  // "cid1".
  const server = { record, writes: 0 };
  const putProfileRecord = vi.fn(async (changed: Partial<ProfileRecord>, _swapCid: string | null) => {
    server.record = changed;
    server.writes += 1;
  });
  const getProfileRecord = async () => {
    // A refusal with 400 is how readProfileRecord learns that there is no record. It then goes on
    // with an empty one and a null CID.
    if (!server.record) throw createRefusal(400);
    return { value: server.record, cid: `cid${server.writes}` };
  };
  // The members of api come last, so a test can replace the ones given here.
  const setup = setUpMutations({
    api: { getProfileRecord, putProfileRecord, uploadBlob: async () => blob("new"), ...api },
  });
  setup.dataStore.$currentUser.set(me);
  return {
    ...setup,
    // A function, because a write replaces the object: a value taken here would stay the first
    // record.
    record: () => server.record,
    putProfileRecord,
    operations: createOwnProfileMutations(setup),
  };
}

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("editing the profile", () => {
  // The write starts from a copy of what it read, so pinnedPost passes through untouched. The
  // facets go with the text they belong to, and "cid0" shows that the record was read before the
  // write.
  it("keeps what isn't edited, and prefers a new image to removing the old one", async () => {
    const { operations, putProfileRecord, dataStore } = setUp({
      description: "old",
      descriptionFacets: [],
      banner: blob("banner"),
      pinnedPost: { uri: "at://post", cid: "1" },
    } as Partial<ProfileRecord>);
    // The account is in three places, as the current user, in $profiles and as the author of a
    // stored post. The edit has to reach each of them.
    dataStore.$profiles.set(me.did, me);
    const own = makePost("me/1", { author: me });
    dataStore.setPosts([own]);
    await operations.updateProfile(me, {
      displayName: "New",
      description: "new",
      avatarBlob: new Blob(["image"]),
      removeAvatar: true,
      removeBanner: true,
    });
    expect(putProfileRecord).toHaveBeenCalledExactlyOnceWith(
      {
        displayName: "New",
        description: "new",
        avatar: blob("new"),
        pinnedPost: { uri: "at://post", cid: "1" },
      },
      "cid0",
    );
    // A removed banner is shown as an empty string, whereas the record loses the member
    // altogether.
    const shown = { displayName: "New", description: "new", banner: "" };
    expect(dataStore.$currentUser.get()).toMatchObject(shown);
    expect(dataStore.$profiles.get(me.did)).toMatchObject(shown);
    expect(dataStore.$posts.get(own.uri)).toMatchObject({ author: { displayName: "New" } });
    expect(dataStore.$currentUser.get()?.avatar).toContain("/img/avatar/plain/did:plc:me/new@jpeg");
    // No detailed profile was loaded, so the edit must not make one up.
    expect(dataStore.$detailedProfiles.get(me.did)).toBeNull();
    // An answer that doesn't know of it yet changes nothing.
    dataStore.setDetailedProfile(me.did, me);
    expect(dataStore.$detailedProfiles.get(me.did)).toMatchObject(shown);
  });

  // The pin is remembered as a change of pinnedPost alone. Laid over the later answer, which has a
  // new name and no pin, it puts the pin back and lets the name through.
  it("gives way to what another device has changed, but not to an answer from before", async () => {
    const { operations, dataStore } = setUp({});
    const post = makePost("me/1");
    await operations.pinPost(post);
    dataStore.setDetailedProfile(me.did, { ...me, displayName: "Changed on the phone" });
    expect(dataStore.$currentUser.get()).toMatchObject({
      displayName: "Changed on the phone",
      pinnedPost: { uri: post.uri },
    });
  });

  it("shows the name that another device has given meanwhile, and the one that it gives next", async () => {
    const { operations, dataStore } = setUp({ displayName: "Changed on the phone" });
    // The name comes from the record that the write has read and saved. What is laid over later
    // answers holds just the edited description; with the saved name in it, "Changed again" would
    // be lost below.
    await operations.updateProfile(me, { description: "new" });
    expect(dataStore.$currentUser.get()).toMatchObject({
      displayName: "Changed on the phone",
      description: "new",
    });
    dataStore.setDetailedProfile(me.did, { ...me, displayName: "Changed again" });
    expect(dataStore.$detailedProfiles.get(me.did)).toMatchObject({
      displayName: "Changed again",
      description: "new",
    });
  });

  it("is done when only its answer got lost, and so is pinning a post", async () => {
    const { operations, putProfileRecord, record } = setUp({ description: "old" });
    // Writes first and fails afterwards: the server has the change, but the caller can't tell. It
    // is set for one call at a time, so the second try reaches the usual mock.
    const loseAnswer = async (changed: Partial<ProfileRecord>, swapCid: string | null) => {
      await putProfileRecord.getMockImplementation()?.(changed, swapCid);
      throw createOutage();
    };
    putProfileRecord.mockImplementationOnce(loseAnswer);
    await operations.updateProfile(me, { description: "new" });
    putProfileRecord.mockImplementationOnce(loseAnswer);
    await operations.pinPost(makePost("me/1"));
    expect(record()).toMatchObject({ description: "new", pinnedPost: { uri: makePost("me/1").uri } });
  });

  // The empty description must arrive too, since updateProfile skips undefined but not empty text.
  it("makes a first record, but never when the old one can't be read", async () => {
    const first = setUp(null);
    await first.operations.updateProfile(me, { displayName: "New", description: "" });
    expect(first.putProfileRecord).toHaveBeenCalledExactlyOnceWith(
      { displayName: "New", description: "" },
      null,
    );
    // Unlike a 400, this error is passed on. Taken for an empty record, it would lead to a write
    // that drops what the account had.
    const broken = setUp({}, { getProfileRecord: () => Promise.reject(createRefusal(500)) });
    await expect(broken.operations.updateProfile(me, { displayName: "New" })).rejects.toThrow();
    expect(broken.putProfileRecord).not.toHaveBeenCalled();
    expect(broken.dataStore.$currentUser.get()).toBe(me);
  });
});

describe("pinning a post", () => {
  const post = makePost("me/2");
  const feedKey = `${me.did}-posts`;
  const feed: FeedViewPost[] = [{ post: makePost("me/1") }, { post }];

  it("moves it to the top of the profile and doesn't flicker", async () => {
    const { operations, record, dataStore, patchStore, watchRemovals, countPatches } = setUp({
      displayName: "Me",
    });
    dataStore.$authorFeeds.set(feedKey, { feed, cursor: "next" });
    // Compares what is shown just before and just after a patch is removed. The two are equal only
    // if the store has the pin by then, so the patches must go last.
    const removals = watchRemovals(() => patchStore.applyCurrentUserPatches(dataStore.$currentUser.get()));
    await operations.pinPost(post);
    expect(record()).toEqual({ displayName: "Me", pinnedPost: { uri: post.uri, cid: post.cid } });
    expect(dataStore.$authorFeeds.get(feedKey)).toMatchObject({ feed: [{ post }, feed[0]], cursor: "next" });
    for (const { before, after } of removals) expect(after).toEqual(before);
    expect(countPatches()).toBe(0);
  });

  // The second call sees the pin through the patch of the first, as the store doesn't have it yet.
  // Both share a queue key, so the removal reads the record after the pin has been written.
  it("is taken back although the pin is still on its way", async () => {
    const reads = new HeldAnswers<object>();
    const { operations, record, dataStore, countPatches } = setUp({}, { getProfileRecord: reads.ask });
    const pinning = operations.pinPost(post);
    const unpinning = operations.unpinPost(post);
    reads.release(0, { value: {}, cid: "1" });
    await pinning;
    await settle();
    // The answer is built here and not earlier because record() has the pin only once the first
    // write is through.
    reads.release(1, { value: record(), cid: "2" });
    await unpinning;
    expect(record()).toEqual({});
    // The user is left with pinnedPost set to undefined, which toEqual takes for a missing member.
    expect(dataStore.$currentUser.get()).toEqual(me);
    expect(countPatches()).toBe(0);
  });

  // The record is written, yet the store never hears of the pin. The removal goes ahead because it
  // noted at the tap that the pin was shown.
  it("is taken back when nobody knows whether the pin has arrived", async () => {
    const { operations, record, putProfileRecord } = setUp(null);
    const write = putProfileRecord.getMockImplementation();
    putProfileRecord.mockImplementationOnce(async (...args) => {
      await write?.(...args);
      throw new TypeError("Failed to fetch");
    });
    const pinning = operations.pinPost(post);
    const unpinning = operations.unpinPost(post);
    await expect(pinning).rejects.toThrow("Failed to fetch");
    await unpinning;
    // One write for the pin and one for its removal: this error, unlike an outage, isn't followed
    // by a second try.
    expect(putProfileRecord).toHaveBeenCalledTimes(2);
    expect(record()).toEqual({});
  });

  it("leaves another pin alone", async () => {
    const { operations, putProfileRecord, dataStore } = setUp({});
    const pinnedPost = { uri: "at://other", cid: "1" };
    dataStore.$currentUser.set({ ...me, pinnedPost });
    await operations.unpinPost(post);
    expect(putProfileRecord).not.toHaveBeenCalled();
    // The methods are async, so a missing user gives a rejected promise rather than an exception
    // at the call.
    dataStore.$currentUser.set(null);
    await expect(operations.pinPost(post)).rejects.toThrow("No current user");
  });
});
