/*
 * Runs the archive against a stubbed server and the browser's real storage. Each test sets
 * `posts`, and `fail` where requests should break off, then checks what was kept. Accounts, the
 * current account and the stored years are set up anew before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { db } from "../../core/storage/databases.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { generateYearPosts, getArchivedYears, readYear, removeYearPosts } from "./yearArchive.ts";

const YEAR = 2025;
/**
 * Months count from 0. Noon local time keeps a post well inside its day and year, whatever zone
 * the tests run in.
 */
const at = (month: number, day: number, year = YEAR) => new Date(year, month, day, 12).toISOString();
const post = (id: string, created_at: string) => ({ id, created_at, media_attachments: [] });

/** Newest first */
let posts: ReturnType<typeof post>[];
/**
 * Asked at each request, so a test can change it between two runs.
 */
let fail: (url: URL) => boolean;

beforeEach(async () => {
  localStorage.setItem("accounts", JSON.stringify([createAccount("100", "lantern.example")]));
  sessionStorage.setItem("currentAccount", "100");
  await db.yearInPosts.clear();
  fail = () => false;
  stubServer(({ url }) => {
    if (fail(url)) return null;
    // The search answers with the second post, whatever was asked.
    if (url.pathname.endsWith("/search")) return { accounts: [], hashtags: [], statuses: [posts[1]] };
    const [maxId, minId] = [url.searchParams.get("max_id"), url.searchParams.get("min_id")];
    const limit = Number(url.searchParams.get("limit"));
    // Ids are compared as strings, which orders them rightly only while they have the same length;
    // hence the single digits.
    const found = posts.filter(({ id }) => (!maxId || id < maxId) && (!minId || id > minId));
    // With `min_id` a page holds the posts just above it, which lie at the end of a list that is
    // newest first. Of 9, 5 and 1, a limit of 1 above 1 gives 5, not 9.
    return minId ? found.slice(-limit) : found.slice(0, limit);
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
  sessionStorage.clear();
});

it("keeps the one post of a year, although the search that finds it leaves it out", async () => {
  // A neighbour on either side shows that posts of other years are left out.
  posts = [post("9", at(3, 1, YEAR + 1)), post("5", at(6, 1)), post("1", at(6, 1, YEAR - 1))];
  expect(await generateYearPosts(YEAR)).toMatchObject({ searchEnabled: true, posts: [{ id: "5" }] });
  expect(getArchivedYears()).toMatchObject([{ year: YEAR, count: 1 }]);
  await removeYearPosts(YEAR);
  expect([await readYear(YEAR), getArchivedYears()]).toEqual([undefined, []]);
});

it("leaves a whole archive alone when another try fails in the middle", async () => {
  posts = [post("9", at(3, 1)), post("5", at(2, 1))];
  await generateYearPosts(YEAR);
  // Only requests for newer posts fail, so the run gets started before it breaks.
  fail = ({ searchParams }) => searchParams.has("min_id");
  await expect(generateYearPosts(YEAR)).rejects.toThrow();
  expect((await readYear(YEAR))?.count).toBe(2);
});

it("a year that breaks off at its first try says so until it is whole", async () => {
  posts = [post("9", at(3, 1)), post("5", at(2, 1))];
  fail = ({ searchParams }) => searchParams.has("min_id");
  // The same failure as above, but with no archive to protect: this resolves, and what was loaded
  // is kept and marked.
  await generateYearPosts(YEAR);
  expect(getArchivedYears()).toMatchObject([{ count: 2, isPartial: true }]);
  fail = () => false;
  await generateYearPosts(YEAR);
  expect((await readYear(YEAR))?.isPartial).toBeUndefined();
});
