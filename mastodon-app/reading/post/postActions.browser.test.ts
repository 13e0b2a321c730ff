/*
 * Tests what the actions of a post do against a stubbed server: the paging of those who boosted
 * and liked, and the notice when pinning is refused. The pager is reached through the request that
 * `showReactions` leaves in `states`, which is why that is reset after each test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { createPostActions } from "./postActions.ts";
import { getPostFacts } from "./postFacts.ts";

afterEach(() => {
  states.showGenericAccounts = false;
  vi.unstubAllGlobals();
});

function createActions() {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const post = createStatus("9", { account: { id: "2", acct: "ann", username: "ann" } } as object);
  const facts = getPostFacts(post as StoredStatus, "a.example");
  return createPostActions({ post, current: post, facts, hasToasts: false, keepStored() {} });
}

/** Opens who boosted and who liked a post, and gives what reads a page of them. */
function openReactions() {
  createActions().showReactions();
  const { fetchAccounts } = states.showGenericAccounts || {};
  return async (isFirst: boolean) => (await fetchAccounts?.(isFirst))?.value?.map(({ id }) => id);
}

it("nobody is missing among those who boosted a post when a page of those who liked it had to be asked for twice", async () => {
  let isBroken = false;
  stubServer(({ url }) => {
    const place = url.searchParams.get("max_id") ?? "0";
    const isLike = url.pathname.endsWith("/favourited_by");
    if (isLike && isBroken) return Response.json({}, { status: 502 });
    // Each page names the next one: a request without `max_id` is page 0 and links to 1.
    const Link = `<https://a.example/?max_id=${Number(place) + 1}>; rel="next"`;
    return Response.json([{ id: `${isLike ? "like" : "boost"} ${place}` }], { headers: { Link } });
  });
  const read = openReactions();
  expect(await read(true)).toEqual(["boost 0", "like 0"]);
  // Only the likes fail, so a page of boosts has been answered already and must wait. If it were
  // dropped, the next read would go on with "boost 2".
  isBroken = true;
  await expect(read(false)).rejects.toThrow();
  isBroken = false;
  expect(await read(false)).toEqual(["boost 1", "like 1"]);
  expect(await read(false)).toEqual(["boost 2", "like 2"]);
});

it("those who liked a post don't end as if they were all when the server cuts them short without a word", async () => {
  // 80 is as many as the pager asks for. A full page without a link to the next leaves open
  // whether there are more, so the next read must fail rather than report the end.
  const likers = Array.from({ length: 80 }, (_, index) => ({ id: String(index) }));
  stubServer(({ url }) => (url.pathname.endsWith("/favourited_by") ? likers : []));
  const read = openReactions();
  expect(await read(true)).toHaveLength(80);
  await expect(read(false)).rejects.toThrow();
});

it("whoever has pinned as many posts as the server takes reads that", async () => {
  // The server's words must win over the general "Unable to pin post".
  const error = "You have already pinned the maximum number of posts";
  stubServer(() => Response.json({ error }, { status: 422 }));
  await createActions().pin();
  await expect.poll(() => document.querySelector(".toastify")?.textContent).toContain(error);
});
