/*
 * Drives the client's data layer against the practice network's servers, without a browser. One
 * DataLayer, signed in as lars once the stubs for the browser's globals are in place, is shared by
 * the tests, and its following feed is loaded before they run. The first test loads data through
 * the requests and reads it back from the data store. The second takes a post out of that feed,
 * switches four kinds of change on and off, and samples the hydrated values in the meantime.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { client } from "../client.config.ts";
import type { PostView, Profile } from "../core/wire.ts";
import { DataLayer } from "../dataLayer/dataLayer.ts";
import { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import { DraftMediaStore } from "../dataLayer/posting/draftMediaStore.ts";
import { PreferencesProvider } from "../dataLayer/preferencesProvider.ts";
import { Api } from "../network/api.ts";
import { IdentityResolver } from "../network/atproto.ts";
import type { AuthSession } from "../network/auth.ts";
import { Constellation } from "../network/constellation.ts";
import { getNetwork } from "./network.ts";

/** Signed in at the practice network's data server, without a page around it. */
async function signIn(account: string): Promise<DataLayer> {
  const network = getNetwork();
  // Callers leave out the ending: "lars" finds the account with the handle lars.test. An unknown
  // name throws here, before any sign-in is tried.
  const known = network.accounts.find(({ handle }) => handle === `${account}.test`);
  if (!known) throw new Error(`Nobody is called ${account}`);
  const { accessJwt: token = "" } = await client.createSignedInStorage(network, known);
  // The token is a JWT, three parts joined by dots. The middle one holds the claims, and its sub
  // is the account's DID.
  const { sub: did } = JSON.parse(atob(token.split(".")[1] ?? ""));
  const session: AuthSession = {
    did,
    handle: known.handle,
    serviceEndpoint: network.urls.dataServer,
    fetch(url, options) {
      const headers = new Headers(options?.headers);
      headers.set("Authorization", `Bearer ${token}`);
      // Without it the data server asks its own app view.
      headers.delete("atproto-proxy");
      // This calls the global fetch and not the method itself, because a shorthand method doesn't
      // bring its own name into scope. The headers come after the spread so that the changed copy
      // replaces the caller's.
      return fetch(url, { ...options, headers });
    },
  };
  const api = new Api(session, { bskyAppViewServiceDid: "did:web:localhost#bsky_appview" });
  return new DataLayer(
    api,
    new PreferencesProvider(api),
    new IdentityResolver(),
    new DraftMediaStore(),
    new HiddenFeedItemsStore(),
    new Constellation(),
  );
}

let dataLayer: DataLayer;
beforeAll(async () => {
  const items = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    // A Map gives undefined for a missing key where the browser's storage gives null, so the one
    // is turned into the other.
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
    removeItem: (key: string) => items.delete(key),
  });
  // Node draws no frames, so a timer of 5 ms takes their place. Its handle is what clearTimeout,
  // stubbed in below, needs to cancel it.
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => setTimeout(callback, 5));
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
  // Code that reads its globals through window finds the same stubs, since they are set on
  // globalThis.
  vi.stubGlobal("window", globalThis);
  dataLayer = await signIn("lars");
  // The second test looks for its post in this part of the feed and doesn't load it itself.
  await dataLayer.requests.loadNextFeedPage({ type: "timeline", uri: "following" }, { limit: 41 });
});

test("timeline, a crowded thread, people, lists and searches arrive from the real servers", async () => {
  const { requests, dataStore } = dataLayer;
  const marta = await dataLayer.declarative.ensureProfile("marta.test");
  await requests.loadPostSearchLatest("finish reading this week");
  // Several posts may match the words, so the crowded one is told by its more than 100 replies. A
  // post without a count is taken as having none.
  const question = dataStore.$postSearchResultsLatest
    .get()
    ?.posts.find(({ replyCount = 0 }) => replyCount > 100);
  await requests.loadPostThread(question?.uri ?? "");
  await requests.loadProfileSearch("marta");
  await requests.loadActorLists(marta.did);
  await requests.loadProfileFollowers(marta.did);
  expect(dataStore.$feeds.get("following")?.feed.length).toBeGreaterThan(10);
  const thread = dataStore.$postThreads.get(question?.uri ?? "");
  // What is stored may have no replies at all. The expression is then false or undefined instead
  // of a number, and the assertion fails.
  expect(thread && "replies" in thread && thread.replies?.length).toBeGreaterThan(100);
  expect(dataStore.$profileSearchResults.get()?.actors.map(({ did }) => did)).toContain(marta.did);
  expect(dataStore.$actorLists.get(marta.did)?.lists.length).toBeGreaterThan(0);
  expect(dataStore.$profileFollowers.get(marta.did)?.followers.length).toBeGreaterThan(5);
});

/** Whatever a screen would have drawn meanwhile, without repetitions. */
async function watch(read: () => boolean, change: () => Promise<void>): Promise<boolean[]> {
  // The value from before the change comes first, and a later one is added only if it differs from
  // the last. Readings of off, off, on, on give [false, true], while a flicker gives [false, true,
  // false, true] and fails the comparison.
  const seen = [read()];
  const look = () => {
    if (read() !== seen.at(-1)) seen.push(read());
  };
  const timer = setInterval(look, 1);
  await change();
  // The change may settle between two ticks of the timer, so the final value is read once more by
  // hand.
  look();
  clearInterval(timer);
  return seen;
}

test("a change shows at once and stays, and nothing of it is left pending", async () => {
  const { mutations, derived, dataStore, declarative } = dataLayer;
  const posts = dataStore.$feeds.get("following")?.feed.map(({ post }) => post as PostView) ?? [];
  // The post must be neither liked nor bookmarked yet, because the first reading of both changes
  // is expected to be off.
  const uri = posts.find(({ viewer }) => !viewer?.like && !viewer?.bookmarked)?.uri ?? "";
  // Read again at each call, so that a removal is given the post as the addition left it and not a
  // copy from before.
  const getPost = () => derived.$hydratedPosts.get(uri) as PostView;
  const { did } = await declarative.ensureProfile("pavel.test");
  const getProfile = () => derived.$hydratedProfiles.get(did) as Profile;
  const changes: [
    name: string,
    read: () => unknown,
    add: () => Promise<void>,
    remove: () => Promise<void>,
  ][] = [
    [
      "like",
      () => getPost().viewer?.like,
      () => mutations.addLike(getPost()),
      () => mutations.removeLike(getPost()),
    ],
    [
      "bookmark",
      () => getPost().viewer?.bookmarked,
      () => mutations.addBookmark(getPost()),
      () => mutations.removeBookmark(getPost()),
    ],
    [
      "mute",
      () => getProfile().viewer?.muted,
      () => mutations.muteProfile(getProfile()),
      () => mutations.unmuteProfile(getProfile()),
    ],
    [
      "block",
      () => getProfile().viewer?.blocking,
      () => mutations.blockProfile(getProfile()),
      () => mutations.unblockProfile(getProfile()),
    ],
  ];
  for (const [name, read, add, remove] of changes) {
    const isOn = () => Boolean(read());
    expect(await watch(isOn, add), name).toEqual([false, true]);
    // By the time the addition has resolved, the value may no longer contain "fake". This matters
    // for like and block, whose values are record addresses; the other two are plain booleans.
    expect(String(read()), name).not.toContain("fake");
    // Taking the change back also leaves the account as it was found.
    expect(await watch(isOn, remove), name).toEqual([true, false]);
  }
});
