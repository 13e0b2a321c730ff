import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { NostrContext } from "../../providers/contexts/NostrContext.ts";
import { type PinnedUsers, PinnedUsersContext } from "../../providers/contexts/PinnedUsersContext.ts";
import { createNostrValue } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { clientService } from "../../services/singletons.ts";
import { usePinnedRequests } from "./PinnedUsersFeed.tsx";

const [ME, ANN, BEN, EVE] = ["a".repeat(64), "b".repeat(64), "c".repeat(64), "d".repeat(64)] as const;

test("the feed begins with the whole list, and a star that is pressed while one reads waits for a refresh", async () => {
  vi.spyOn(clientService, "generateSubRequestsForPubkeys").mockImplementation(async (authors) => [
    { urls: [], filter: { authors } },
  ]);
  const nostr = createNostrValue({ pubkey: ME, pinnedUsersEvent: createFakeEvent({ pubkey: ME }) });
  let list: Pick<PinnedUsers, "listPubkey"> & { pinned: string[] } = { pinned: [ANN], listPubkey: null };
  const { result, rerender, act } = await renderHook(usePinnedRequests, {
    wrapper: ({ children }) => (
      <NostrContext value={nostr}>
        <PinnedUsersContext
          value={{
            pinnedPubkeySet: new Set(list.pinned),
            listPubkey: list.listPubkey,
            isPinned: () => false,
            togglePin: async () => {},
            pinUser: async () => {},
            unpinUser: async () => {},
          }}
        >
          {children}
        </PinnedUsersContext>
      </NostrContext>
    ),
  });
  const getAuthors = () => result.current.subRequests?.[0]?.filter.authors;
  await expect.poll(getAuthors).toEqual([ANN]);
  list = { pinned: [BEN, ANN], listPubkey: ME };
  await rerender();
  await expect.poll(getAuthors).toEqual([BEN, ANN]);

  list.pinned = [BEN, ANN, EVE];
  await rerender();
  expect(clientService.generateSubRequestsForPubkeys).toHaveBeenCalledTimes(2);
  await act(() => result.current.refresh());
  await expect.poll(getAuthors).toEqual([BEN, ANN, EVE]);
  list.pinned = [];
  await rerender();
  expect(result.current.isNobodyPinned).toBe(true);
});
