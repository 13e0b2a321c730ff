import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { BookmarkList } from "./BookmarkList.tsx";

test("nobody is told that there are no bookmarks before that is known", async () => {
  const { wrapper, page: account } = createTestProviders();
  const { container } = await render(<BookmarkList />, { wrapper });
  const pubkey = "a".repeat(64);
  account.logIn({ pubkey });
  await expect.poll(() => container.querySelector(".note-card-skeleton")).not.toBeNull();
  expect(container.textContent).toBe("");
  account.logIn({ pubkey, areListsKnown: true });
  await expect.element(page.getByText("no bookmarks found")).toBeVisible();
});
