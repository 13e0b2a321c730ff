/*
 * Checks that likes, reposts, follows and blocks end up as the user pressed them, although answers
 * are slow, reloads are stale and other devices act too. The first test plays random presses and
 * reloads against a small simulated server, with a seed for each run so that a failing one can be
 * repeated. The others set up a record that another device has replaced or made, and check which
 * requests go out and what is stored.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { wait } from "../../core/utils.ts";
import type { PostView, Profile } from "../../core/wire.ts";
import { makePost, makeProfile } from "../requests/fixture.ts";
import { setUpMutations } from "./fixture.ts";
import { createPostMutations } from "./posts.ts";
import { createProfileMutations } from "./profiles.ts";

// Waits of several seconds pass in simulated time, which the tests move on themselves.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** The same numbers from 0 to 1 at every run. */
function createRandom(seed: number): () => number {
  // Seed 1 starts at 1,000,003; the first step leaves 1,026,504,579, which gives about 0.478. The
  // products stay far below the limit for exact integers, so the sequence is the same everywhere.
  let state = seed * 1_000_003;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

/** An account's server that takes its time, and an app view that is a moment behind it. */
function createServer(random: () => number) {
  const records = new Set<string>();
  // The entry at -Infinity stands for the time before any change, so readOld finds an entry
  // however far back it looks.
  const history: { atMs: number; uri?: string }[] = [{ atMs: -Infinity }];
  let most = 0;
  const change = async (apply: () => void) => {
    // The first wait is the request's way to the server, the second the answer's way back. In
    // between, a reload can already show a change that the caller doesn't know of yet.
    await wait(random() * 3000);
    apply();
    most = Math.max(most, records.size);
    history.push({ atMs: performance.now(), uri: [...records][0] });
    await wait(random() * 3000);
  };
  return {
    records,
    mostAtOnce: () => most,
    // Goes back from the newest entry and draws a delay of up to 4 seconds for each. At 10,000 ms
    // a draw of 0.5 accepts an entry made by 8,000 ms and passes over a later one.
    readOld: () => history.findLast(({ atMs }) => atMs <= performance.now() - random() * 4000)?.uri,
    async create() {
      // Two creations that overlap can see the same history length; the random part keeps their
      // uris apart.
      const uri = `at://record/${history.length}/${random()}`;
      await change(() => records.add(uri));
      return { uri, cid: "cid" };
    },
    // Resolves without saying whether a record was there, so for a follow deleteNewest also asks
    // for a newer one.
    remove: (uri: string | undefined) => change(() => records.delete(uri ?? "")),
  };
}

const post = makePost("a/1", { likeCount: 5 });
const profile: Profile = { ...makeProfile("did:plc:b"), followersCount: 5 };

function setUp(kind: "like" | "follow", random: () => number) {
  const server = createServer(random);
  const setup = setUpMutations({
    api: {
      createLikeRecord: server.create,
      deleteLikeRecord: ({ viewer }: PostView) => server.remove(viewer?.like),
      createFollowRecord: server.create,
      deleteFollowRecord: ({ viewer }: Profile) => server.remove(viewer?.following),
    },
  });
  const { dataStore, patchStore } = setup;
  const { addLike, removeLike } = createPostMutations(setup);
  const { followProfile, unfollowProfile } = createProfileMutations(setup);
  // Read with the patches applied, as the user sees it, so a press can carry the fake uri of one
  // still pending.
  const readPost = () => patchStore.$patchedPosts.get(post.uri) as PostView;
  const readProfile = () => patchStore.$patchedDetailedProfiles.get(profile.did) as Profile;
  // The server's count includes the user's own record: 5 without it, 6 with it.
  const countOf = (uri: string | undefined) => (uri ? 6 : 5);
  const like = {
    load: (uri?: string) =>
      dataStore.setPosts([{ ...post, likeCount: countOf(uri), viewer: uri ? { like: uri } : {} }]),
    read: () => [Boolean(readPost().viewer?.like), readPost().likeCount],
    press: (isOn: boolean) => (isOn ? removeLike : addLike)(readPost()),
  };
  const follow = {
    load: (uri?: string) =>
      dataStore.setDetailedProfile(profile.did, {
        ...profile,
        followersCount: countOf(uri),
        viewer: uri ? { following: uri } : {},
      }),
    read: () => [Boolean(readProfile().viewer?.following), readProfile().followersCount],
    press: (isOn: boolean) => (isOn ? unfollowProfile : followProfile)(readProfile()),
  };
  return { server, ...(kind === "like" ? like : follow) };
}

async function pressAndReload(kind: "like" | "follow", seed: number): Promise<void> {
  const random = createRandom(seed);
  const { server, load, read, press } = setUp(kind, random);
  load();
  const presses: Promise<void>[] = [];
  let expected = [false, 5];
  // Between one and nine presses: a draw of 0.478 starts the count at about 4.82, which makes
  // five.
  for (let count = 1 + random() * 8; count > 0; count--) {
    const [isOn] = read();
    // Not awaited, so later presses and reloads come while this write is still under way.
    presses.push(press(isOn === true));
    expected = isOn ? [false, 5] : [true, 6];
    for (let reloads = random() * 3; reloads > 0; reloads--) {
      // Half of the pauses stay below 300 ms, to reload amid pending writes; the others last up to
      // 4 seconds, so that answers can arrive in between.
      await wait(random() * (random() < 0.5 ? 300 : 4000));
      load(server.readOld());
      // Even an answer from before the press must not bring back the earlier state or count.
      expect(read()).toEqual(expected);
    }
  }
  await Promise.all(presses);
  // Once all is settled, the server has to agree with the screen, and at no moment may it have
  // held two records.
  expect([read(), server.records.size, server.mostAtOnce() <= 1]).toEqual([
    expected,
    expected[0] ? 1 : 0,
    true,
  ]);
}

it.each(["like", "follow"] as const)(
  "a %s is there once and as pressed last, whenever answers and reloads come",
  async (kind) => {
    for (let seed = 1; seed <= 200; seed++) {
      let isDone = false;
      const run = pressAndReload(kind, seed).finally(() => {
        isDone = true;
      });
      // The run can fail while the loop is still moving the clock. This keeps the rejection from
      // being reported as unhandled; awaiting the run below still throws it.
      run.catch(() => {});
      while (!isDone) await vi.advanceTimersByTimeAsync(1000);
      await run;
    }
  },
);

it.each(["like", "repost", "following", "blocking"] as const)(
  "a '%s' that another device has taken back and made anew is taken back by one press",
  async (relation) => {
    const viewer = { [relation]: "at://old" };
    // Answers with the uri it was asked to delete, so the mock's results list the attempts in
    // order.
    const remove = vi.fn(async ({ viewer }: { viewer?: object }) => Reflect.get(viewer ?? {}, relation));
    // False for the old uri says that nothing was deleted, which sends the mutation to look for
    // the new one.
    const isThere = async (view: { viewer?: object }) => (await remove(view)) !== "at://old";
    const setup = setUpMutations({
      api: {
        deleteLikeRecord: isThere,
        deleteRepostRecord: isThere,
        deleteFollowRecord: isThere,
        unblockActor: isThere,
        getPosts: async () => [{ ...post, viewer: { [relation]: "at://new" } }],
        getProfile: async () => ({ ...profile, viewer: { [relation]: "at://new" } }),
      },
    });
    const { removeLike, deleteRepost } = createPostMutations(setup);
    const { unfollowProfile, unblockProfile } = createProfileMutations(setup);
    await {
      like: () => removeLike({ ...post, viewer }),
      repost: () => deleteRepost({ ...post, viewer }),
      following: () => unfollowProfile({ ...profile, viewer }),
      blocking: () => unblockProfile({ ...profile, viewer }),
    }[relation]();
    // Exactly two attempts: the uri that was shown, then the one the server names now.
    expect(await Promise.all(remove.mock.results.map(({ value }) => value))).toEqual([
      "at://old",
      "at://new",
    ]);
  },
);

it.each([
  ["like", 1, 1],
  ["like", 60, 0],
  ["repost", 60, 0],
] as const)(
  "a '%s' that another device has made since the page asked, %i minutes ago, is made again %i times",
  async (relation, minutes, times) => {
    const made = { uri: "at://made/elsewhere", cid: "cid" };
    const create = vi.fn(async () => ({ uri: "at://made/here", cid: "cid" }));
    const setup = setUpMutations({
      api: {
        createLikeRecord: create,
        createRepostRecord: create,
        getPosts: async () => [{ ...post, viewer: { [relation]: made.uri } }],
        findRecord: async () => made,
      },
    });
    setup.dataStore.setPosts([post]);
    // Lets the stored post grow old before the press. After 1 minute the like is made without the
    // other device's record being noticed; after 60 that record is found and nothing is made.
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    const { addLike, createRepost } = createPostMutations(setup);
    await (relation === "like" ? addLike : createRepost)(post);
    expect(create).toHaveBeenCalledTimes(times);
    const shown = setup.dataStore.$posts.get(post.uri) as PostView;
    // Whichever record counts in the end, its real uri has to be in the store.
    expect(shown.viewer?.[relation]).toBe(times ? "at://made/here" : made.uri);
  },
);
