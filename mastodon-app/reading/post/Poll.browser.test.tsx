import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { catalogRuntime } from "../../core/i18n/catalogRuntime.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { Poll } from "./Poll.tsx";

afterEach(clearPage);

it("whoever votes by keyboard is still in the post afterwards", async () => {
  const poll = {
    id: "1",
    options: [{ title: "Port", votesCount: 0 }],
    multiple: false,
    voted: false,
    expired: false,
    votesCount: 0,
  } as unknown as mastodon.v1.Poll;
  function Post() {
    const [voted, setVoted] = useState(false);
    return (
      <a class="post" href="#/s/1">
        <Poll poll={{ ...poll, voted }} votePoll={async () => setVoted(true)} />
      </a>
    );
  }
  draw(<Post />);
  find("input").focus();
  await userEvent.keyboard(" {Tab}{Enter}");
  await expect.poll(() => document.querySelector(".poll-result")).not.toBeNull();
  await expect.poll(() => document.activeElement).toBe(find(".post"));
});

it("whoever asks for the newest votes hears that there was no answer", async () => {
  const poll = { id: "1", options: [{ title: "Port", votesCount: 3 }] } as unknown as mastodon.v1.Poll;
  draw(<Poll poll={poll} refresh={() => Promise.reject(new TypeError("Failed to fetch"))} />);
  await page.getByRole("button", { name: "Refresh" }).click();
  await expect.element(page.getByText("Your server gave no answer.")).toBeVisible();
});

it("a poll that ends while it is on the screen shows how", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const poll = {
    id: "1",
    options: [{ title: "Port", votesCount: 0 }],
    votesCount: 0,
    expired: false,
    expiresAt: new Date(Date.now() + 60_000).toISOString(),
  } as unknown as mastodon.v1.Poll;
  function Post() {
    const [shown, setShown] = useState(poll);
    return <Poll poll={shown} refresh={async () => setShown({ ...poll, expired: true })} />;
  }
  draw(<Post />);
  await expect.element(page.getByRole("button", { name: "Vote" })).toBeVisible();
  await vi.advanceTimersByTimeAsync(65_000);
  await expect.element(page.getByText("0%")).toBeVisible();
  await expect.element(page.getByText("Ended")).toBeVisible();
});

it("writes every share as the language does, also none at all", async () => {
  onTestFinished(() => catalogRuntime.activate("en"));
  catalogRuntime.activate("fa");
  const options = [
    { title: "Port", votesCount: 3 },
    { title: "Starboard", votesCount: 0 },
  ];
  draw(<Poll poll={{ id: "1", options, votesCount: 3, expired: true } as unknown as mastodon.v1.Poll} />);
  await expect.element(page.getByText("۱۰۰٪")).toBeVisible();
  await expect.element(page.getByText("۰٪", { exact: true })).toBeVisible();
});
