/*
 * Checks the changes that are shown before the server has confirmed them. The first suite calls
 * the apply functions directly: each takes a view and a patch and returns a changed copy, or the
 * same object where there is nothing to change. The second goes through PatchStore, which lays its
 * pending patches over what the DataStore holds; a patch is added under a uri or did and taken
 * back by the id that adding returned.
 */
import { describe, expect, it } from "vitest";
import { createNotFoundPost } from "../core/dataHelpers.ts";
import type { FeedViewPost, MessageView, Profile } from "../core/wire.ts";
import { DataStore } from "./dataStore.ts";
import {
  applyAuthorFeedPatch,
  applyCurrentUserPatch,
  applyMessagePatch,
  applyPostPatch,
  applyProfilePatch,
  type PostPatch,
  type ProfilePatch,
} from "./patches.ts";
import { PatchStore } from "./patchStore.ts";
import { Preferences } from "./preferences.ts";
import { makePost, makeProfile } from "./requests/fixture.ts";
import { createSessionState } from "./sessionState.ts";

function setUp() {
  // Both have to share one store, since the patched views read the posts and profiles that a test
  // puts into it.
  const dataStore = new DataStore(createSessionState(null));
  return { dataStore, patchStore: new PatchStore(dataStore) };
}

describe("a patch", () => {
  // The counts start at 1, so a wrong step in either direction shows: 2 after adding, 1 after
  // taking back.
  const post = makePost("a/1", { likeCount: 1, repostCount: 1, bookmarkCount: 1, viewer: {} });
  const posts: [PostPatch["type"], PostPatch["type"], object][] = [
    ["addLike", "removeLike", { likeCount: 2, viewer: { like: "fake like" } }],
    ["createRepost", "deleteRepost", { repostCount: 2, viewer: { repost: "fake repost" } }],
    ["addBookmark", "removeBookmark", { bookmarkCount: 2, viewer: { bookmarked: true } }],
  ];
  it.each(posts)("%s changes a post once, and %s takes it back", (add, remove, changed) => {
    const patched = applyPostPatch(post, { type: add });
    expect(patched).toMatchObject(changed);
    // Identity and not equality: a post that is already liked comes back as the same object, and
    // its count stays at 2 instead of going to 3.
    expect(applyPostPatch(patched, { type: add })).toBe(patched);
    // Taking back a like that was never given must not lower the count from 1 to 0.
    expect(applyPostPatch(post, { type: remove })).toBe(post);
    const back = applyPostPatch(patched, { type: remove });
    expect([back.likeCount, back.repostCount, back.bookmarkCount]).toEqual([1, 1, 1]);
    expect([back.viewer?.like, back.viewer?.repost, back.viewer?.bookmarked].some(Boolean)).toBe(false);
  });

  const profiles: [ProfilePatch["type"], ProfilePatch["type"], keyof NonNullable<Profile["viewer"]>][] = [
    ["followProfile", "unfollowProfile", "following"],
    ["muteProfile", "unmuteProfile", "muted"],
    ["blockProfile", "unblockProfile", "blocking"],
  ];
  it.each(profiles)("%s changes a profile once, and %s takes it back", (add, remove, member) => {
    // The cast is needed because a type picked from the whole union doesn't settle which patch it
    // belongs to.
    const apply = (profile: Profile, type: ProfilePatch["type"]) =>
      applyProfilePatch(profile, { type } as ProfilePatch);
    const patched = apply(makeProfile("did:plc:a"), add);
    // Only truthiness is compared, as the members differ in kind: "following" holds a string,
    // others a boolean.
    expect(patched.viewer?.[member]).toBeTruthy();
    expect(apply(patched, add)).toBe(patched);
    expect(apply(patched, remove).viewer?.[member]).toBeFalsy();
  });

  it("leaves counts alone that the view doesn't carry", () => {
    // The post has no likeCount. Counting from nothing would show a made-up 1, so the member has
    // to stay absent.
    expect(applyPostPatch(makePost("a/1"), { type: "addLike" })).not.toHaveProperty("likeCount");
    // A not-found post has no viewer or counts to change and is handed back as it is.
    const gone = createNotFoundPost(post.uri);
    expect(applyPostPatch(gone, { type: "addLike" })).toBe(gone);
  });

  it("adds a reaction once and removes the user's own only", () => {
    const reaction = (did: string) => ({ sender: { did }, value: "🎉", createdAt: "" });
    const message = { id: "1", reactions: [reaction("b")] } as unknown as MessageView;
    const add = { type: "addReaction", reaction: reaction("me") } as const;
    const patched = applyMessagePatch(message, add);
    expect(patched).toMatchObject({ reactions: [reaction("b"), reaction("me")] });
    // The same sender with the same emoji is already listed, so no third reaction is added.
    expect(applyMessagePatch(patched, add)).toBe(patched);
    // Both reactions have the same emoji; the did decides that only the one of "me" goes, which
    // gives the first message again.
    expect(applyMessagePatch(patched, { type: "removeReaction", currentUserDid: "me", value: "🎉" })).toEqual(
      message,
    );
  });

  it("pins a post to the profile and its feed the same way twice", () => {
    const user = makeProfile("did:plc:a");
    const pinnedPost = { uri: post.uri, cid: post.cid };
    const pinned = applyCurrentUserPatch(user, { type: "setPinnedPost", pinnedPost });
    expect(applyCurrentUserPatch(pinned, { type: "clearPinnedPost" })).toEqual(user);
    const feed: FeedViewPost[] = [{ post: makePost("a/2") }, { post }];
    // The post is already second in the feed and has to move to the top rather than appear twice:
    // [a/2, a/1] becomes [a/1, a/2].
    const once = applyAuthorFeedPatch({ feed, cursor: "next" }, { type: "pinPost", post });
    expect(once.feed.map((item) => item.post.uri)).toEqual([post.uri, makePost("a/2").uri]);
    expect(applyAuthorFeedPatch(once, { type: "pinPost", post })).toEqual(once);
  });

  it("of no known type fails", () => {
    // The types rule out such a patch, hence the cast. At run time it has to throw, as returning
    // the post unchanged would hide the mistake.
    const unknown = { type: "shareLike" } as unknown as PostPatch;
    expect(() => applyPostPatch(post, unknown)).toThrow("Unknown patch type: shareLike");
  });
});

describe("the patched views", () => {
  it("show a pending follow on every view of the account and on its posts alone", () => {
    const { dataStore, patchStore } = setUp();
    const did = "did:plc:a";
    const other = makePost("b/1");
    dataStore.setPosts([makePost("a/1"), other]);
    dataStore.setProfiles([makeProfile(did)]);
    // Only the detailed profile carries a follower count, so the two views of one account can be
    // told apart below.
    dataStore.$detailedProfiles.set(did, { ...makeProfile(did), followersCount: 7 });
    const id = patchStore.addProfilePatch(did, { type: "followProfile" });
    expect(patchStore.$patchedPosts.get(makePost("a/1").uri)).toMatchObject({
      author: { viewer: { following: "fake following" } },
    });
    // The follow is shown here too, but no count is added to a view that came without one.
    expect(patchStore.$patchedProfiles.get(did)).not.toHaveProperty("followersCount");
    // The stored 7 plus the pending follow.
    expect(patchStore.$patchedDetailedProfiles.get(did)?.followersCount).toBe(8);
    // The same object as in the store: a patch for one account makes no copies of other authors'
    // posts.
    expect(patchStore.$patchedPosts.get(other.uri)).toBe(other);
    // Takes a list of types or a single one; with a list, one pending patch of either type is
    // enough.
    expect(patchStore.hasPendingProfilePatch(did, ["followProfile", "unfollowProfile"])).toBe(true);
    patchStore.removeProfilePatch(did, id);
    // The id is already gone, and removing it again must neither throw nor change anything.
    patchStore.removeProfilePatch(did, id);
    expect(patchStore.hasPendingProfilePatch(did, "followProfile")).toBe(false);
  });

  it("apply a patch that was there before the post", () => {
    const { dataStore, patchStore } = setUp();
    const post = makePost("a/1", { likeCount: 0 });
    patchStore.addPostPatch(post.uri, { type: "addLike" });
    // A patch alone makes no view. It waits under the uri until the post is stored, and then 0
    // likes are shown as 1.
    expect(patchStore.$patchedPosts.get(post.uri)).toBeNull();
    dataStore.setPosts([post]);
    expect(patchStore.$patchedPosts.get(post.uri)).toMatchObject({ likeCount: 1 });
  });

  it("show every change of an account that has saved nothing yet", () => {
    const { patchStore } = setUp();
    // Without any stored records, a patch has to create the preference that it changes.
    const fresh = new Preferences([], []);
    patchStore.addPreferencePatch({ type: "pinFeed", feedUri: "at://feed", entryType: "feed" });
    patchStore.addPreferencePatch({
      type: "setContentLabelPref",
      label: "porn",
      visibility: "warn",
      labelerDid: null,
    });
    // The patches are applied one after the other, each to the result of the one before, so the
    // pinned feed and the label setting must both be there at the end.
    const patched = patchStore.applyPreferencePatches(fresh);
    expect(patched.isFeedPinned("at://feed")).toBe(true);
    expect(patched.getContentLabelPref({ label: "porn" })?.visibility).toBe("warn");
  });
});
