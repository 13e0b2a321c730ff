import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { recentEmojiStore } from "../../services/emoji/recentEmojiStore.ts";
import { EmojiPicker } from "./EmojiPicker.tsx";

afterEach(() => void vi.restoreAllMocks());

test("emoji that can't be fetched aren't said to be none, and come with the network", async () => {
  const fetching = vi.spyOn(window, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  // What was used before doesn't stand for all there are.
  recentEmojiStore.add("🫂");
  const { wrapper } = createTestProviders();
  await render(<EmojiPicker onEmojiClick={() => {}} />, { wrapper });
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
  fetching.mockRestore();
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByRole("button", { name: "grinning face", exact: true })).toBeVisible();
});
