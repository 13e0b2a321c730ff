/*
 * Checks following, muting and blocking on three levels: what the screen shows through patches,
 * what the stores keep, and which calls reach the API. The follow tests hold back the server's
 * answers, so the state in between can be examined. The others answer at once and look at stored
 * posts, the list of blocked accounts, and mutes or blocks that come from a moderation list. Many
 * tests end by counting patches, because one left behind would keep distorting the view.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createNotFoundPost } from "../../core/dataHelpers.ts";
import type { PostView, Profile, ProfileView } from "../../core/wire.ts";
import { HeldAnswers, makePost, makeProfile, settle } from "../requests/fixture.ts";
import { setUpMutations } from "./fixture.ts";
import { HeldByListError } from "./heldByList.ts";
import { createProfileMutations } from "./profiles.ts";

const did = "did:plc:a";
/**
 * Starting from 10 followers, 11 means one follow counted, and 12 would mean that the patch and
 * the stored change were both counted.
 */
const profile: Profile = { ...makeProfile(did), followersCount: 10 };
const followUri = (rkey: string) => `at://did:plc:me/app.bsky.graph.follow/${rkey}`;

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("following", () => {
  function setUp() {
    // Requests wait here until a test releases them by index, which makes the pending state
    // visible.
    const follows = new HeldAnswers<{ uri: string }>();
    const deleted: (string | undefined)[] = [];
    const setup = setUpMutations({
      api: {
        createFollowRecord: follows.ask,
        // Records the URI in the view that it is given, so tests can tell which follow record was
        // to be deleted.
        deleteFollowRecord: async (view: Profile) => void deleted.push(view.viewer?.following),
      },
    });
    const { dataStore, patchStore } = setup;
    // Stored twice because `read` takes the count from the detailed profile and the follow from
    // the plain one.
    dataStore.$profiles.set(did, profile);
    dataStore.$detailedProfiles.set(did, profile);
    dataStore.setPosts([makePost("a/1"), makePost("b/1")]);
    // Reads the patched signals, so it gives what the screen shows and not just what is stored.
    const read = () => [
      patchStore.$patchedDetailedProfiles.get(did)?.followersCount,
      Boolean(patchStore.$patchedProfiles.get(did)?.viewer?.following),
    ];
    return { ...setup, follows, deleted, read, operations: createProfileMutations(setup) };
  }

  it("counts one follower more at every moment, and reaches the author of stored posts", async () => {
    const { operations, follows, read, countPatches, watchRemovals, dataStore } = setUp();
    const removals = watchRemovals(read);
    const following = operations.followProfile(profile);
    // No answer has been released yet, so both values come from the patch.
    expect(read()).toEqual([11, true]);
    await settle();
    follows.release(0, { uri: followUri("1") });
    await following;
    // The only removal happens with 11 on either side. A gap would show 10, an overlap 12.
    expect(removals).toEqual([{ before: [11, true], after: [11, true] }]);
    expect(countPatches()).toBe(0);
    expect(dataStore.$posts.get(makePost("a/1").uri)).toMatchObject({
      author: { viewer: { following: followUri("1") } },
    });
    // A post by another author must come through unchanged.
    expect(dataStore.$posts.get(makePost("b/1").uri)).toEqual(makePost("b/1"));
  });

  it("follows once for two taps that were quicker than the screen", async () => {
    const { operations, follows, read, countPatches } = setUp();
    // Both taps pass the same view without a follow, as when the screen hasn't caught up.
    const taps = [operations.followProfile(profile), operations.followProfile(profile)];
    await settle();
    follows.release(0, { uri: followUri("1") });
    await Promise.all(taps);
    expect([follows.count, read(), countPatches()]).toEqual([1, [11, true], 0]);
  });

  it("ends as the last tap says, though the first answer is still on its way", async () => {
    const { operations, follows, deleted, read, patchStore, countPatches } = setUp();
    const taps = [operations.followProfile(profile)];
    // The view in the middle of the request, with a placeholder where the record's URI will be.
    const shown = patchStore.$patchedProfiles.get(did) as Profile;
    expect(shown.viewer?.following).toBe("fake following");
    taps.push(operations.unfollowProfile(shown));
    // The two patches cancel each other out: 10 + 1 - 1.
    expect(read()).toEqual([10, false]);
    await settle();
    // The follow has no real URI yet, so there is nothing that could be deleted.
    expect(deleted).toEqual([]);
    follows.release(0, { uri: followUri("1") });
    await Promise.all(taps);
    // Deletes the record that the server named, not the "fake following" of the view it was called
    // with.
    expect(deleted).toEqual([followUri("1")]);
    expect([read(), countPatches()]).toEqual([[10, false], 0]);
  });

  it("shows what was before when the server refuses, and then has nothing to unfollow", async () => {
    const { operations, api, deleted, read, patchStore, countPatches } = setUp();
    Object.assign(api, { createFollowRecord: () => Promise.reject(new Error("refused")) });
    const following = operations.followProfile(profile);
    // Called with the pending view, which claims a follow that the server is about to refuse.
    const unfollowing = operations.unfollowProfile(patchStore.$patchedProfiles.get(did) as Profile);
    await expect(following).rejects.toThrow("refused");
    await unfollowing;
    // The unfollow resolves without a deletion, because no record was ever made.
    expect([read(), deleted, countPatches()]).toEqual([[10, false], [], 0]);
  });

  it("holds against answers that don't know of it yet, and so does unfollowing", async () => {
    const { operations, follows, read, dataStore, patchStore } = setUp();
    const authorOf = (name: string) => (dataStore.$posts.get(makePost(name).uri) as PostView).author;
    const following = operations.followProfile(profile);
    await settle();
    follows.release(0, { uri: followUri("1") });
    await following;
    // The old profile again, with 10 followers and no follow, as an answer that was under way
    // before the change.
    dataStore.setDetailedProfile(did, profile);
    dataStore.setPosts([makePost("a/2")]);
    expect([read(), authorOf("a/2").viewer?.following]).toEqual([[11, true], followUri("1")]);

    const followed = patchStore.$patchedDetailedProfiles.get(did) as Profile;
    await operations.unfollowProfile(followed);
    // Now the other way round: the answers still contain the follow that has just been removed.
    dataStore.setDetailedProfile(did, followed);
    dataStore.setProfiles([followed]);
    // The author inside a post needs the outdated follow too, since posts carry their own copy of
    // the profile.
    dataStore.setPosts([makePost("a/2", { author: { ...authorOf("a/2"), viewer: followed.viewer ?? {} } })]);
    expect([read(), authorOf("a/2").viewer?.following]).toEqual([[10, false], undefined]);
  });
});

describe("muting and blocking", () => {
  const blockUri = "at://did:plc:me/app.bsky.graph.block/1";

  it("changes the account's posts and the loaded lists, past a deleted post", async () => {
    const unblockActor = vi.fn(async () => {});
    const setup = setUpMutations({
      api: { blockActor: async () => ({ uri: blockUri }), unblockActor, muteActor: async () => {} },
    });
    const { dataStore, countPatches } = setup;
    const operations = createProfileMutations(setup);
    // A placeholder without an author to update; going through the stored posts must not stumble
    // over it.
    const gone = createNotFoundPost(makePost("a/2").uri);
    dataStore.setPosts([makePost("a/1"), gone]);
    dataStore.$blockedProfiles.set({ blocks: [makeProfile("did:plc:b") as ProfileView], cursor: "next" });
    const author = () => dataStore.$posts.get(makePost("a/1").uri) as ReturnType<typeof makePost>;

    await operations.muteProfile(profile);
    await operations.blockProfile(profile);
    // The block is added to the viewer without losing the mute made just before.
    expect(author().author.viewer).toEqual({ muted: true, blocking: blockUri });
    // toBe asks for the same object, so the placeholder wasn't even copied.
    expect(dataStore.$posts.get(gone.uri)).toBe(gone);
    // The new block goes to the front of the loaded list.
    expect(dataStore.$blockedProfiles.get()?.blocks.map((blocked) => blocked.did)).toEqual([
      did,
      "did:plc:b",
    ]);

    // The test never stored this profile itself. Blocking did, and its viewer holds the URI needed
    // for unblocking.
    await operations.unblockProfile(dataStore.$profiles.get(did) as Profile);
    expect(unblockActor).toHaveBeenCalledOnce();
    // Only the entry goes; the cursor stays, so loading more can continue from there.
    expect(dataStore.$blockedProfiles.get()).toMatchObject({
      blocks: [{ did: "did:plc:b" }],
      cursor: "next",
    });
    expect(author().author.viewer?.blocking).toBeFalsy();
    expect(countPatches()).toBe(0);
  });

  it("makes one block, however often it is asked for", async () => {
    const blockActor = vi.fn(async () => ({ uri: blockUri }));
    const operations = createProfileMutations(setUpMutations({ api: { blockActor } }));
    const { blockProfile, unblockProfile } = operations;
    // All three calls get the same view without a block. The last one asks for what the first has
    // already made, so a single record is enough.
    await Promise.all([blockProfile(profile), unblockProfile(profile), blockProfile(profile)]);
    expect(blockActor).toHaveBeenCalledOnce();
  });

  it("takes over a block that another device has made, and one of a list is none", async () => {
    const blockActor = vi.fn(async () => ({ uri: blockUri }));
    const elsewhere = "at://did:plc:me/app.bsky.graph.block/phone";
    // Read by getProfile at each call, so assigning a new value later changes what the server
    // answers.
    let blocking = elsewhere;
    const setup = setUpMutations({
      api: {
        blockActor,
        getProfile: async () => ({ ...profile, viewer: { blocking } }),
        findRecord: async (uri: string) => ({ uri, value: {} }),
      },
    });
    const { blockProfile } = createProfileMutations(setup);
    await blockProfile(profile);
    // The URI from the other device is stored as the account's block, and no second record is
    // created.
    expect(setup.dataStore.$profiles.get(did)?.viewer?.blocking).toBe(elsewhere);
    expect(blockActor).not.toHaveBeenCalled();
    // A listblock URI comes from a list and isn't a block of this account alone, so a real block
    // still has to be made.
    blocking = "at://did:plc:me/app.bsky.graph.listblock/1";
    // Another DID, so what was stored for the first account plays no part.
    await blockProfile({ ...profile, did: "did:plc:b" });
    expect(blockActor).toHaveBeenCalledOnce();
  });

  it("stores no pending mark of the view that the menu was opened on", async () => {
    const setup = setUpMutations({ api: { muteActor: async () => {} } });
    // The view as a menu holds it, with badge and blur marks from the screen and a follow that
    // isn't confirmed.
    const shown = { ...profile, badgeLabels: [], blurLabel: null, viewer: { following: "fake following" } };
    await createProfileMutations(setup).muteProfile(shown);
    // Only the confirmed mute is added; the marks and the pending follow don't reach the store.
    expect(setup.dataStore.$profiles.get(did)).toEqual({ ...profile, viewer: { muted: true } });
  });

  it("doesn't call an account unmuted that a moderation list still mutes", async () => {
    const setup = setUpMutations({ api: { unmuteActor: async () => {} } });
    const mutedByList = { uri: "at://list", cid: "", name: "Spam", purpose: "app.bsky.graph.defs#modlist" };
    const muted = { ...profile, viewer: { muted: true, mutedByList } } as Profile;
    setup.dataStore.setProfiles([muted]);
    // Removing the user's own mute can't end the one from the list, so the operation rejects
    // instead of reporting success.
    await expect(createProfileMutations(setup).unmuteProfile(muted)).rejects.toThrow(HeldByListError);
    // The profile still shows as muted, and no patch hides that.
    expect([setup.patchStore.$patchedProfiles.get(did), setup.countPatches()]).toEqual([muted, 0]);
  });

  it("is not called unmuted when a moderation list mutes it right afterwards", async () => {
    const setup = setUpMutations({ api: { unmuteActor: async () => {} } });
    const muted: Profile = { ...profile, viewer: { muted: true } };
    setup.dataStore.setProfiles([muted]);
    await createProfileMutations(setup).unmuteProfile(muted);
    // An outdated answer, muted but naming no list, is corrected to the unmuting that was just
    // confirmed.
    setup.dataStore.setProfiles([muted]);
    expect(setup.dataStore.$profiles.get(did)?.viewer?.muted).toBe(false);
    const mutedByList = { uri: "at://list", cid: "", name: "Spam", purpose: "app.bsky.graph.defs#modlist" };
    const mutedAnew = { ...profile, viewer: { muted: true, mutedByList } } as Profile;
    setup.dataStore.setProfiles([mutedAnew]);
    // This answer names a list, so the mute is a new one and not the old one echoed. It is stored
    // as the same object, without correction.
    expect(setup.dataStore.$profiles.get(did)).toBe(mutedAnew);
  });

  it("can't lift a block that a moderation list made", async () => {
    const setup = setUpMutations({ api: { unblockActor: async () => {} } });
    const blocking = "at://did:plc:me/app.bsky.graph.listblock/1";
    // The block is recognized as a list's by the listblock collection in its URI.
    const unblocking = createProfileMutations(setup).unblockProfile({ ...profile, viewer: { blocking } });
    await expect(unblocking).rejects.toThrow(HeldByListError);
    // Nothing was stored for the profile, and the patch is gone.
    expect([setup.dataStore.$profiles.get(did), setup.countPatches()]).toEqual([null, 0]);
  });
});
