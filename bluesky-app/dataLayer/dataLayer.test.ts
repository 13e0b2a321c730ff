import { describe, expect, it, onTestFinished, vi } from "vitest";
import type { Api } from "../network/api.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import { FakeStorage } from "../network/auth/testKit.ts";
import type { Constellation } from "../network/constellation.ts";
import { DataLayer } from "./dataLayer.ts";
import { HiddenFeedItemsStore } from "./hiddenFeedItemsStore.ts";
import { setUpMutations } from "./mutations/fixture.ts";
import { HeldAnswers, makePost, makeProfile, settle } from "./requests/fixture.ts";

function setUp(operations: object): DataLayer {
  const { api, preferencesProvider, draftMediaStore } = setUpMutations({
    api: { isAuthenticated: false, ...operations },
  });
  return new DataLayer(
    api as Api,
    preferencesProvider,
    {} as IdentityResolver,
    draftMediaStore,
    new HiddenFeedItemsStore(),
    {} as Constellation,
  );
}

describe("the data layer", () => {
  it("shows a feed's page only after everybody who listens has looked at it", async () => {
    const verdict = new HeldAnswers<void>();
    const dataLayer = setUp({ getFollowingFeed: async () => ({ feed: [{ post: makePost("a/1") }] }) });
    dataLayer.on("feedLoaded", verdict.ask);
    const loading = dataLayer.requests.loadNextFeedPage({ type: "timeline", uri: "following" });
    await settle();
    expect([verdict.count, dataLayer.hasCachedFeed("following")]).toEqual([1, false]);
    verdict.release(0, undefined);
    await loading;
    expect(dataLayer.hasCachedFeed("following")).toBe(true);
    expect(dataLayer.hasCachedAuthorFeed("did:plc:a", "posts")).toBe(false);
  });

  it("shows no page as empty while the labelers have yet to say what their labels mean", async () => {
    vi.stubGlobal("localStorage", new FakeStorage());
    onTestFinished(() => void vi.unstubAllGlobals());
    const labelers = new HeldAnswers<[]>();
    const post = makePost("a/1");
    const dataLayer = setUp({
      isAuthenticated: true,
      session: { did: "did:plc:me" },
      getLabelers: labelers.ask,
      getAuthorFeed: async () => ({ feed: [{ post }] }),
      getPost: async () => post,
    });
    const loading = dataLayer.requests.loadNextAuthorFeedPage("did:plc:a", "posts");
    const finding = dataLayer.declarative.ensurePost(post.uri);
    await settle();
    expect(dataLayer.derived.$hydratedAuthorFeeds.get("did:plc:a-posts")).toBeNull();
    labelers.release(0, []);
    await loading;
    expect(dataLayer.derived.$hydratedAuthorFeeds.get("did:plc:a-posts")?.feed).toMatchObject([{ post }]);
    expect(await finding).toBe(post);
  });

  it("reads what it writes", async () => {
    const dataLayer = setUp({ muteActor: async () => {} });
    const profile = makeProfile("did:plc:a");
    const muting = dataLayer.mutations.muteProfile(profile);
    dataLayer.dataStore.setProfiles([profile]);
    const isMuted = () => dataLayer.derived.$hydratedProfiles.get(profile.did)?.viewer?.muted;
    await vi.waitFor(() => expect(isMuted()).toBe(true));
    await muting;
    expect((await dataLayer.declarative.ensureProfile(profile.did)).viewer?.muted).toBe(true);
  });
});
