import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { initClient } from "../../../core/api/clients.ts";
import { stubServer } from "../../../core/api/testServer.ts";
import { clearPage, draw } from "../../../core/kit/testPage.tsx";
import type { StoredStatus } from "../../../core/state/states.ts";
import { createStatus } from "../../../core/state/testStatuses.ts";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { ScheduledPostSheet } from "./ScheduledPostSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it.each([
  ["a day", 86_400_000, "Scheduled post deleted"],
  ["two minutes", 120_000, "Failed to delete scheduled post"],
])("a post that is missing %s before its time: %3$s", async (_name, leftMs, notice) => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  stubServer(() => undefined);
  const post = createStatus("7", {
    account: { id: "1", acct: "ann", username: "ann" },
    mediaAttachments: [],
  } as object) as StoredStatus;
  draw(<ScheduledPostSheet post={post} scheduledAt={new Date(Date.now() + leftMs)} onClose={() => {}} />);
  await page.getByRole("button", { name: "Delete…" }).click();
  await page.getByRole("menuitem", { name: "Delete scheduled post?" }).click();
  await expect.poll(() => document.body.textContent).toContain(notice);
});
