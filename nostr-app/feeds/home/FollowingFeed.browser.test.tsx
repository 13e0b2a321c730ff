import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { clientService, openingFeed } from "../../services/singletons.ts";
import { useFollowingRequests } from "./FollowingFeed.tsx";

afterEach(() => void vi.restoreAllMocks());

test("who signs in with a second account never reads the first one's people", async () => {
  const [ann, ben, friendOfAnn, friendOfBen] = ["a", "b", "c", "d"].map((letter) => letter.repeat(64));
  vi.spyOn(openingFeed, "find").mockResolvedValue(undefined);
  vi.spyOn(clientService, "fetchFollowings").mockResolvedValue([friendOfBen ?? ""]);
  vi.spyOn(clientService, "generateSubRequestsForPubkeys").mockImplementation(async (authors) => [
    { urls: [], filter: { authors } },
  ]);
  const { page, wrapper } = createTestProviders();
  const { result } = await renderHook(() => useFollowingRequests(), { wrapper });
  const getAuthors = () => result.current.found?.subRequests[0]?.filter.authors;

  const followListEvent = createFakeEvent({ kind: 3, pubkey: ann ?? "", tags: [["p", friendOfAnn ?? ""]] });
  page.logIn({ pubkey: ann ?? null, followListEvent });
  await expect.poll(getAuthors).toEqual([ann, friendOfAnn]);
  page.logIn({ pubkey: ben ?? null });
  await expect.poll(getAuthors).toEqual([ben, friendOfBen]);
});
