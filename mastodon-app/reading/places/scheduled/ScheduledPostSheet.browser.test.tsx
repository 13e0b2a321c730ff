/*
 * Runs the sheet in a browser against a stubbed server that doesn't have the post, and checks
 * which notice follows a deletion or a new time. How far off the planned time is decides how a
 * missing post is read on deletion, so the cases vary it. In each of them the sheet must close
 * once and the list be told to reload once.
 */
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initClient } from "../../../core/api/clients.ts";
import { stubServer } from "../../../core/api/testServer.ts";
import { toLocalText } from "../../../core/kit/dates/ScheduledAtField.tsx";
import { clearPage, draw, find } from "../../../core/kit/testPage.tsx";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { createStatus } from "../../../core/state/testStatuses.ts";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { ScheduledPostSheet } from "./ScheduledPostSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

const DAY_MS = 86_400_000;
const gone = "This post was deleted or has gone out.";

// The sheet draws the line at five minutes. A day ahead, a missing post counts as deleted by an
// earlier try; two minutes ahead it may have gone out, so the vaguer text is due. A new time can't
// be given to a missing post, so that case gets the vaguer text even a day ahead.
it.each([
  ["deleted a day before its time", "Delete…", DAY_MS, "Scheduled post deleted"],
  ["deleted two minutes before its time", "Delete…", 120_000, gone],
  ["put off", "Reschedule", DAY_MS, gone],
])(
  "whoever wants a post %s that is missing reads what is known of it",
  async (_name, press, leftMs, notice) => {
    localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
    initClient({ instance: "a.example", accessToken: "token-1-a.example" });
    stubServer(() => undefined);
    const post = createStatus("7", {
      account: { id: "1", acct: "ann", username: "ann" },
      mediaAttachments: [],
    } as object) as StoredStatus;
    const close = vi.fn();
    // The counter is shared state and grows from case to case, so it is compared with its value
    // before the click.
    const reloads = states.reloadScheduledPosts;
    draw(<ScheduledPostSheet post={post} scheduledAt={new Date(Date.now() + leftMs)} onClose={close} />);
    // The button stays disabled until the field holds another minute than the planned one.
    if (press === "Reschedule")
      await userEvent.fill(find("input[type=datetime-local]"), toLocalText(Date.now() + 2 * DAY_MS));
    await page.getByRole("button", { name: press }).click();
    if (press === "Delete…") await page.getByRole("menuitem", { name: "Delete scheduled post?" }).click();
    await expect.poll(() => document.body.textContent).toContain(notice);
    expect([close.mock.calls.length, states.reloadScheduledPosts]).toEqual([1, reloads + 1]);
  },
);
