/*
 * Checks how an address finds its page: which entry of the route table answers, what that page is
 * handed, and how a start address is rewritten. The table is tested with the real matching code,
 * so these cases break when a route is added, moved or renamed in a way that changes who answers.
 */
import { expect, test } from "vitest";
import { rewriteStartAddress } from "./pageHistory.ts";
import { createRoute, findAndCreateComponent, type SecondaryPageProps } from "./routes.tsx";
import { routeTable } from "./routeTable.ts";

const Page = (_: SecondaryPageProps) => null;

test.each([
  ["/notes/abc?x=1#top", "/notes/:id"],
  ["/notes/", "/notes"],
  ["/Settings/", "/settings"],
  ["/settings/relays", "/settings/relays"],
  ["/settings/relays/extra", undefined],
  ["/users/npub1x/following", "/users/:id/following"],
  ["/emoji-set-editor", "/emoji-set-editor"],
  ["/relays/wss%3A%2F%2Frelay.example%2F/reviews", "/relays/:url/reviews"],
  ["/notes/%", undefined],
  ["/", undefined],
])("%s leads to %s", (url, path) => {
  // Trying each route in a list of its own tells which entry matched, since a found page doesn't
  // carry its path. The first match in table order counts.
  expect(routeTable.find((route) => findAndCreateComponent([route], url, 0))?.path).toBe(path);
});

test("only a conversation hides the bottom bar", () => {
  // Without its colons a pattern is an address that fits itself: "/dms/:pubkey" becomes
  // "/dms/pubkey", with "pubkey" as the value.
  const hiding = routeTable.filter(
    ({ path }) => findAndCreateComponent(routeTable, path.replaceAll(":", ""), 0)?.hideBottomBar,
  );
  expect(hiding.map(({ path }) => path)).toEqual(["/dms/:pubkey"]);
});

test("a page gets its parameters decoded, its place and a handle of its own", () => {
  const routes = [createRoute("/relays/:url", Page)];
  const address = "/relays/wss%3A%2F%2Frelay.example%2F?x=1";
  const page = findAndCreateComponent(routes, address, 3);
  expect(page?.element.props).toEqual({ url: "wss://relay.example/", index: 3, ref: page?.ref });
  // The refs are compared by identity, because two entries of the stack may show the same address
  // and must not share a handle.
  expect(findAndCreateComponent(routes, address, 3)?.ref).not.toBe(page?.ref);
});

test.each([
  ["/npub1abc?a=1#b", "/users/npub1abc?a=1#b"],
  ["/naddr1abc", "/notes/naddr1abc"],
  ["/notes/nevent1abc", "/notes/nevent1abc"],
  ["//npub1abc", "/users/npub1abc"],
  ["//?page=search", "/?page=search"],
])("the start address %s becomes %s", (address, rewritten) => {
  expect(rewriteStartAddress(address)).toBe(rewritten);
});
