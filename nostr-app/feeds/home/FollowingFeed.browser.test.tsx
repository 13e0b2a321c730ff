/*
 * Follows `useFollowingRequests` through a change of account, the first follows of a newcomer, a
 * refresh, and a move to other relays. The client service is mocked, so that each request simply
 * names the authors it was made for, and `page.logIn` plays the account. What the tests read is
 * therefore whom the feed would ask for, with the user always first.
 */
import { afterEach, expect, test, vi } from "vitest";
import { render, renderHook } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { clientService, openingFeed } from "../../services/singletons.ts";
import { PageActiveContext } from "../../ui/navigation/PageActiveContext.ts";
import { useFollowingRequests } from "./FollowingFeed.tsx";

afterEach(() => void vi.restoreAllMocks());

/** The requests name whom they ask for. */
function mockRequests(): void {
  // With no opening feed to be had, the hook has to work the requests out from the follow list.
  vi.spyOn(openingFeed, "find").mockResolvedValue(undefined);
  vi.spyOn(clientService, "generateSubRequestsForPubkeys").mockImplementation(async (authors) => [
    { urls: [], filter: { authors } },
  ]);
}

test("who signs in with a second account never reads the first one's people", async () => {
  const [ann, ben, friendOfAnn, friendOfBen] = ["a", "b", "c", "d"].map((letter) => letter.repeat(64));
  mockRequests();
  // Only Ben's friend comes from the relays. Ann's list is handed over at login, so her people are
  // known without this call.
  vi.spyOn(clientService, "fetchFollowings").mockResolvedValue([friendOfBen ?? ""]);
  const { page, wrapper } = createTestProviders();
  const { result } = await renderHook(() => useFollowingRequests(), { wrapper });
  const getAuthors = () => result.current.found?.subRequests[0]?.filter.authors;

  const followListEvent = createFakeEvent({ kind: 3, pubkey: ann ?? "", tags: [["p", friendOfAnn ?? ""]] });
  page.logIn({ pubkey: ann ?? null, followListEvent });
  await expect.poll(getAuthors).toEqual([ann, friendOfAnn]);
  // No list comes with this login. One that is still Ann's must not be used, so Ben's people have
  // to be fetched.
  page.logIn({ pubkey: ben ?? null });
  await expect.poll(getAuthors).toEqual([ben, friendOfBen]);
});

function Authors() {
  const { found, refresh } = useFollowingRequests();
  return (
    <button type="button" onClick={refresh}>
      {found?.subRequests[0]?.filter.authors?.join(" ")}
    </button>
  );
}

// Asks four times: for the user alone, with Ann, with Ann and Ben, and after the refresh. Until
// the page is on view, each new list is taken up at once.
test("a newcomer's feed begins with all who were followed before the first look at it, and then waits for a refresh", async () => {
  const [me = "", ann = "", ben = "", eve = ""] = ["a", "b", "c", "d"].map((letter) => letter.repeat(64));
  mockRequests();
  vi.spyOn(clientService, "fetchFollowings").mockResolvedValue([]);
  // A sure answer that there is no list; this is what makes the user a newcomer.
  vi.spyOn(clientService, "findOwnEvent").mockResolvedValue({ event: null, isSure: true });
  const { page, wrapper: Providers } = createTestProviders();
  // The tree keeps its shape, so a rerender changes only whether the page is active and the hook
  // keeps its state.
  const draw = (isActive: boolean) => (
    <Providers>
      <PageActiveContext value={isActive}>
        <Authors />
      </PageActiveContext>
    </Providers>
  );
  const screen = await render(draw(true));
  const feed = screen.getByRole("button");
  const follow = (...followings: string[]) => {
    const tags = followings.map((pubkey) => ["p", pubkey]);
    page.logIn({ pubkey: me, followListEvent: createFakeEvent({ kind: 3, pubkey: me, tags }) });
  };

  page.logIn({ pubkey: me });
  await expect.element(feed).toHaveTextContent(me);
  await screen.rerender(draw(false));
  follow(ann);
  await expect.element(feed).toHaveTextContent(ann);
  follow(ann, ben);
  await expect.element(feed).toHaveTextContent(ben);

  await screen.rerender(draw(true));
  // Now the page is on view with people in it, so Eve must wait. Had this list been taken up by
  // itself, there would be a fifth call in the end.
  follow(ann, ben, eve);
  vi.mocked(clientService.fetchFollowings).mockResolvedValue([eve, ben, ann]);
  await feed.click();
  await expect.element(feed).toHaveTextContent(eve);
  expect(clientService.generateSubRequestsForPubkeys).toHaveBeenCalledTimes(4);
});

test("who moves to other relays while the page is open for hours is read there from the next refresh on", async () => {
  const [me = "", ann = ""] = ["a", "b"].map((letter) => letter.repeat(64));
  mockRequests();
  vi.spyOn(clientService, "fetchFollowings").mockResolvedValue([ann]);
  const fetchRelayLists = vi.spyOn(clientService, "fetchRelayLists").mockResolvedValue([]);
  const { page, wrapper } = createTestProviders();
  const { result } = await renderHook(() => useFollowingRequests(), { wrapper });
  page.logIn({ pubkey: me });
  await expect.poll(() => result.current.found).toBeDefined();
  const comeBack = () => document.dispatchEvent(new Event("visibilitychange"));
  // The lists are still fresh at this point, so this return asks for nothing.
  comeBack();
  const now = Date.now();
  // An hour on, the relay lists count as old. The clock stands still from here.
  vi.spyOn(Date, "now").mockImplementation(() => now + 60 * 60_000);
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  window.dispatchEvent(new Event("online"));
  // Lets work that was put off run first, so that a wrongful call would be seen.
  await new Promise((resolve) => setTimeout(resolve));
  expect(fetchRelayLists).not.toHaveBeenCalled();
  isHidden.mockRestore();
  // `dispatchEvent` returns true, so each poll comes back once more and then reads the calls.
  // However often that happens there is just one, because asking sets the time anew.
  await expect.poll(() => comeBack() && fetchRelayLists.mock.calls).toEqual([[[me, ann]]]);
});
