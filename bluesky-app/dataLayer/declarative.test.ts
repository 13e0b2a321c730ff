import { describe, expect, it, vi } from "vitest";
import type { Profile } from "../core/wire.ts";
import { Declarative } from "./declarative.ts";
import type { Derived } from "./derived.ts";
import { makeProfile } from "./requests/fixture.ts";
import type { Requests } from "./requests.ts";

/** Views over plain maps, and loaders that fill them from `known`. */
function setUp(known: Record<string, Profile> = {}) {
  const stored = { basic: new Map<string, Profile>(), detailed: new Map<string, Profile>() };
  let currentUser: Profile | null = null;
  const view = (map: Map<string, Profile>) => ({ get: (did: string) => map.get(did) ?? null });
  // A DID that isn't in `known` resolves without storing anything, which is how a load that didn't
  // help looks to Declarative.
  const load = (did: string) => {
    const profile = known[did];
    if (profile) stored.detailed.set(did, profile);
  };
  // Just the views that the cases below read. There is no loader for conversations, so asking for
  // the list works only while the view isn't null.
  const derived = {
    $hydratedProfiles: view(stored.basic),
    $hydratedDetailedProfiles: view(stored.detailed),
    $currentUser: { get: () => currentUser },
    $convoList: { get: () => [] },
  };
  const requests = {
    loadDetailedProfile: vi.fn(async (did: string) => load(did)),
    loadDetailedProfiles: vi.fn(async (dids: string[]) => dids.forEach(load)),
    loadCurrentUser: vi.fn(async () => {
      currentUser = known.me ?? null;
    }),
  };
  const declarative = new Declarative(derived as unknown as Derived, requests as unknown as Requests);
  return { declarative, requests, stored };
}

describe("asking for something", () => {
  it("loads only what isn't there, as detailed as it is wanted", async () => {
    const detailed = makeProfile("a", { displayName: "Ann" });
    const { declarative, requests, stored } = setUp({ a: detailed });
    const basic = makeProfile("a");
    stored.basic.set("a", basic);
    expect(await declarative.ensureProfile("a")).toBe(basic);
    expect(requests.loadDetailedProfile).not.toHaveBeenCalled();
    // The basic profile doesn't satisfy this call: it reads the detailed view alone, finds null
    // and loads.
    expect(await declarative.ensureDetailedProfile("a")).toBe(detailed);
    // An empty list counts as found, because null and undefined are what stand for missing.
    expect(await declarative.ensureConvoList()).toEqual([]);
  });

  it("fails when loading didn't help", async () => {
    const { declarative } = setUp();
    await expect(declarative.ensureProfile("a")).rejects.toThrow("Profile not found");
    await expect(declarative.ensureCurrentUser()).rejects.toThrow("Current user not found");
  });

  it("loads the missing ones of a list together and leaves gaps for the rest", async () => {
    const { declarative, requests, stored } = setUp({ b: makeProfile("b") });
    stored.basic.set("a", makeProfile("a"));
    const profiles = await declarative.ensureProfiles(["c", "a", "b"]);
    expect(profiles.map((profile) => profile?.did ?? null)).toEqual([null, "a", "b"]);
    // "a" is stored already, so one request goes out for the other two, in the order in which they
    // were asked for.
    expect(requests.loadDetailedProfiles).toHaveBeenCalledExactlyOnceWith(["c", "b"]);
    expect(await declarative.ensureProfiles([])).toEqual([]);
  });

  it("asks again for a user whom the app view couldn't give in full", async () => {
    const partial = makeProfile("me", { isPartial: true });
    const { declarative, requests } = setUp({ me: partial });
    // Nothing is stored at first, so this call loads once. The next finds a partial user, loads
    // again and gives the same object, which makes two loads.
    expect(await declarative.ensureCurrentUser()).toBe(partial);
    expect(await declarative.ensureCurrentUser()).toBe(partial);
    expect(requests.loadCurrentUser).toHaveBeenCalledTimes(2);
  });

  it("loads the user once for all who ask while the client starts", async () => {
    const { declarative, requests } = setUp({ me: makeProfile("me") });
    // The second call starts while the first load is still running and shares its promise. Once
    // that settles its entry is removed, so a later call could load again.
    await Promise.all([declarative.ensureCurrentUser(), declarative.ensureCurrentUser()]);
    expect(requests.loadCurrentUser).toHaveBeenCalledTimes(1);
  });
});
