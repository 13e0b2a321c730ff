/*
 * Draws the list of scheduled posts in a browser with a stubbed server. One test checks how the
 * stored parameters turn into previews that tell the audience and the end of a poll; the other
 * breaks the server between two loads and mends it again. The style tokens are imported because
 * the first test asks for visibility and measures positions.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../../../core/api/clients.ts";
import { stubServer } from "../../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../../core/kit/testPage.tsx";
import { states } from "../../../core/state/states.ts";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { ScheduledPosts } from "./ScheduledPosts.tsx";
import "../../../styles/tokens.css";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("says who will read a post, and until when one can vote once it is out", async () => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-me-a.example" });
  // In seconds, counted from when the post goes out: 7 days on top of the 3 until then make the
  // "Ending in 10 days" awaited below.
  const poll = { options: ["North", "South"], expires_in: 7 * 86_400, multiple: true };
  // The extra minute keeps the distance above three full days while the test runs.
  const inThreeDays = new Date(Date.now() + 3 * 86_400_000 + 60_000).toISOString();
  // Object.entries gives integer keys in ascending order, so the public post is sent first and the
  // private one second, as the names open and closed below rely on.
  const paramsById = {
    1: { text: "All", visibility: "public", poll },
    2: { text: "أصدقاء", visibility: "private" },
  };
  // Only the request without max_id gets posts. A request for older ones gets an empty list, so
  // the same two can't appear again.
  stubServer(({ url }) =>
    url.pathname.endsWith("/scheduled_statuses") && !url.searchParams.has("max_id")
      ? Object.entries(paramsById).map(([id, params]) => ({ id, scheduled_at: inThreeDays, params }))
      : [],
  );
  draw(<ScheduledPosts />);
  await expect.poll(() => document.querySelectorAll(".scheduled-post")).toHaveLength(2);
  const [open, closed] = document.querySelectorAll<HTMLElement>(".scheduled-post .status");
  await expect.poll(() => open?.innerText).toContain("Multiple choice • 0 votes • Ending in 10 days");
  // The element must be there and hidden: if it were absent, the optional call would give
  // undefined, which is not false.
  expect(open?.querySelector(".meta")?.checkVisibility()).toBe(false);
  expect(closed?.querySelector(".meta")?.checkVisibility()).toBe(true);
  expect(closed?.querySelector(".meta")?.outerHTML).toContain("Followers");
  // A range measures the words themselves, while the box of their element may be wider. Arabic
  // starts at the right, so the icon must lie beyond the right edge of the words, with more than 3
  // pixels between, and not on top of them.
  const words = document.createRange();
  words.selectNodeContents(closed?.querySelector(".inner-content") ?? document);
  const icon = closed?.querySelector(".meta .icon")?.getBoundingClientRect();
  expect(icon?.left).toBeGreaterThan(words.getBoundingClientRect().right + 3);
});

it("posts for later that could not be loaded anew stay, and say so", async () => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-me-a.example" });
  const post = {
    id: "1",
    scheduled_at: "2999-01-01T00:00:00Z",
    params: { text: "Later" },
    media_attachments: [],
  };
  // The stub reads this at each request, so the server can fail and recover while the list stays
  // on the page.
  let isBroken = false;
  stubServer(({ url }) => {
    if (!url.pathname.endsWith("/scheduled_statuses")) return null;
    return isBroken ? Response.json({ error: "Broken" }, { status: 500 }) : [post];
  });
  draw(<ScheduledPosts />);
  await expect.poll(() => document.body.textContent).toContain("Later");
  isBroken = true;
  // The same counter that the sheet raises after a change; act lets the redraw and its effects run
  // before the test goes on.
  act(() => void states.reloadScheduledPosts++);
  await expect
    .poll(() => document.querySelector("[role=alert]")?.textContent)
    .toContain("Unable to load posts");
  // Checked while the alert is showing: the failed load must not have emptied the list.
  expect(document.body.textContent).toContain("Later");
  isBroken = false;
  act(() => find("[role=alert] button").click());
  await expect.poll(() => document.querySelector("[role=alert]")).toBeNull();
});
