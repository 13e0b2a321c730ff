import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { clientService } from "../../services/singletons.ts";
import { BookmarkList } from "./BookmarkList.tsx";

test("nobody is told that there are no bookmarks before that is known", async () => {
  const { wrapper, page: account } = createTestProviders();
  const { container } = await render(<BookmarkList />, { wrapper });
  const pubkey = "a".repeat(64);
  account.logIn({ pubkey });
  await expect.poll(() => container.querySelector(".note-card-skeleton")).not.toBeNull();
  expect(container.textContent).toBe("");
  account.logIn({ pubkey, areOwnRelaysSilent: true });
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
  account.logIn({ pubkey, areListsKnown: true, areOwnRelaysSilent: true });
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
  expect(container.textContent).not.toContain("no bookmarks found");
  account.logIn({ pubkey, areListsKnown: true });
  await expect.element(page.getByText("no bookmarks found")).toBeVisible();
  const bookmarkListEvent = createFakeEvent({ kind: 10003, content: "encrypted" });
  account.logIn({ pubkey, areListsKnown: true, bookmarkListEvent });
  await expect.element(page.getByText("Corvane doesn't show private bookmarks")).toBeVisible();
});

test("bookmarks that no relay could be asked for aren't gone", async () => {
  const ids = ["b", "c", "d"].map((digit) => digit.repeat(64));
  vi.spyOn(clientService, "fetchEvent").mockResolvedValue(undefined);
  const isAnswered = vi.spyOn(clientService, "isAnswered").mockReturnValue(false);
  const { wrapper, page: account } = createTestProviders();
  const screen = await render(<BookmarkList />, { wrapper });
  const bookmarkListEvent = createFakeEvent({ kind: 10003, tags: ids.map((id) => ["e", id]) });
  const logIn = () => account.logIn({ pubkey: "a".repeat(64), areListsKnown: true, bookmarkListEvent });
  logIn();
  const message = page.getByText("Try again later or check your connection");
  await expect.poll(() => message.elements().filter((element) => element.checkVisibility()).length).toBe(1);
  isAnswered.mockReturnValue(true);
  await screen.unmount();
  await render(<BookmarkList />, { wrapper });
  logIn();
  await expect.element(page.getByText("no more bookmarks")).toBeVisible();
  await expect.element(message).not.toBeInTheDocument();
});
