/*
 * Drives the whole year page in a browser, with a stubbed server and the real local database.
 * Pages shows it only at its own path, so going elsewhere unmounts it and coming back mounts a new
 * one. What is found again must therefore have outlived the component: a year still being fetched,
 * the place in a month, or a search with the rows it had unfolded.
 */
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { createStatus } from "../../core/state/testStatuses.ts";
import { db } from "../../core/storage/databases.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { YearInPosts } from "./YearInPosts.tsx";

const YEAR = 2025;
const author = { id: "100", acct: "oda", username: "oda" };
/**
 * Noon in local time, the zone in which the page sorts posts into months. Month 3 is April, and
 * the same 3 stands in the addresses below.
 */
const at = (day: number) => new Date(YEAR, 3, day, 12).toISOString();

function Pages() {
  // The fixed height makes the page itself scroll, which the checks of its scroll position need.
  return useLocation().pathname === "/yip" ? (
    <div style={{ height: "400px", display: "grid" }}>
      <YearInPosts />
    </div>
  ) : null;
}

const open = (path: string) => act(async () => navigate(path));
const getText = () => document.body.textContent;

beforeEach(async () => {
  // The account has to be in place before the page is drawn, and its id and server are part of the
  // key under which a year is kept.
  localStorage.setItem("accounts", JSON.stringify([createAccount("100", "lantern.example")]));
  sessionStorage.setItem("currentAccount", "100");
  await db.yearInPosts.clear();
  stubServer(() => undefined);
  location.hash = "/";
  draw(<Pages />);
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
  sessionStorage.clear();
});

it("whoever comes back while a year is on its way sees so, and then the year", async () => {
  // Holds back each answer of the server until the test gives it, so that the page can be left
  // while the first request is still open.
  const releases: ((posts: object[]) => void)[] = [];
  stubServer(({ url }) => {
    if (url.pathname.endsWith("/search")) return { accounts: [], hashtags: [], statuses: [] };
    // Behind the only post there is none.
    if (url.searchParams.has("max_id")) return [];
    return new Promise<object[]>((resolve) => releases.push(resolve));
  });
  await open("/yip");
  // As a Persian keyboard writes it
  find<HTMLInputElement>('input[name="year"]').value = "۲۰۲۵";
  await act(async () => find('button[type="submit"]').click());
  await expect.poll(() => releases.length).toBe(1);
  // Unmounts the page with that request unanswered.
  await open("/l");
  await open("/yip");
  await expect.poll(getText).toContain("Generating");
  releases[0]?.([{ id: "5", created_at: at(3), account: author, media_attachments: [] }]);
  // The first answer leads to one more request without max_id. It gets an empty list, so the year
  // ends up with a single post.
  await expect.poll(() => releases.length).toBe(2);
  releases[1]?.([]);
  await expect.poll(() => location.hash).toBe(`#/yip?year=${YEAR}`);
  await expect.poll(getText).toContain("1 posts");
});

/** The reader is somewhere in the middle of so many posts. */
async function leaveAndReturn(count: number) {
  find("#year-in-posts-page").scrollTop = 2000;
  await open("/t/bread");
  await act(async () => {
    history.back();
    // Going back is asynchronous: without this wait the checks could still see the page that is
    // being left.
    await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  });
  await expect.poll(() => document.querySelectorAll("[data-row]").length).toBe(count);
  await expect.poll(() => find("#year-in-posts-page").scrollTop).toBe(2000);
}

it("Back finds a month, and a search in it, as they were left", async () => {
  // Four posts a day: index 0 falls on the 1st and index 79 on the 20th, so all 80 lie in April.
  const posts = Array.from({ length: 80 }, (_, index) =>
    createStatus(`p${index}`, {
      content: `<p>Bread ${index}</p>`,
      createdAt: at(1 + Math.floor(index / 4)),
      mediaAttachments: [],
      account: author,
    } as object),
  );
  const id = `100@lantern.example-${YEAR}`;
  await db.yearInPosts.set(id, { id, year: YEAR, posts, count: 80 });
  await open(`/yip?year=${YEAR}&month=3`);
  await expect.poll(() => document.querySelectorAll("[data-row]").length).toBe(80);
  await leaveAndReturn(80);

  await act(async () => find('[aria-pressed="false"]:has([data-icon="search"])').click());
  const field = find<HTMLInputElement>('input[name="q"]');
  field.value = "bread";
  await act(async () => {
    find("form.year-search").dispatchEvent(new SubmitEvent("submit", { cancelable: true }));
  });
  // All 80 posts match, but a search shows 30 at first and 30 more for each press of the button.
  // Finding 60 after the return proves that the unfolded number was kept, not just the query.
  await expect.poll(() => document.querySelectorAll("[data-row]").length).toBe(30);
  await act(async () => find(".btn.block").click());
  await expect.poll(() => document.querySelectorAll("[data-row]").length).toBe(60);
  await leaveAndReturn(60);
  expect(find<HTMLInputElement>('input[name="q"]').value).toBe("bread");
});

it("a year that isn't kept here says so, and leads to where one is made", async () => {
  await open(`/yip?year=${YEAR - 1}`);
  await expect.poll(getText).toContain("This year isn't kept on this device.");
  await act(async () => find(".state a").click());
  await expect.poll(getText).toContain("Generate");
});
