/*
 * Draws notifications in a real page against a stubbed server and checks sentences, links,
 * isolation of broken items and which account acts. Each test fills the answers it needs, keyed by
 * method and path, and reads the recorded requests afterwards. Accounts live in localStorage and
 * some tests go through the global states, so both have to be prepared or reset around each test.
 */
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { states } from "../../core/state/states.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import type { DisplayGroup } from "./groupNotifications.ts";
import { NotificationItem } from "./NotificationItem.tsx";
import { RoutedNotificationHandler } from "./RoutedNotificationHandler.tsx";

/**
 * The first person carries a javascript: address on purpose, so any test that draws people can
 * check that it never becomes a link. The objects have only a few fields, hence the cast.
 */
const people = (count: number, types: string[] = ["favourite"]) =>
  Array.from({ length: count }, (_, index) => ({
    id: `p${index}`,
    acct: `p${index}`,
    username: `p${index}`,
    displayName: `Person ${index}`,
    url: index === 0 ? "javascript:alert(1)" : "https://a.example/@p",
    _types: types,
  })) as unknown as NonNullable<DisplayGroup["_accounts"]>;

let requests: TestRequest[];
/**
 * Keys look like "GET /api/v1/notifications/5". A request without an entry gets undefined.
 */
let answers: Record<string, object | undefined>;
/**
 * Gives each shown notification a fresh id, because the component doesn't redraw for an id it
 * already shows.
 */
let number = 0;

// Two accounts share the id "1" on different servers, and two share a server with different ids.
// Neither an id nor a server is thus enough to tell them apart; the tokens are.
beforeEach(() => {
  localStorage.accounts = JSON.stringify([
    createAccount("1", "a.example"),
    createAccount("1", "b.example", { accessToken: "token-b" }),
    createAccount("2", "a.example", { accessToken: "token-pen-name" }),
  ]);
  answers = {};
  // The callback reads answers at the time of a request, so entries that a test adds later still
  // take effect.
  requests = stubServer(({ url, method }) => answers[`${method} ${url.pathname}`]);
});
// The dialog's state is global and would otherwise reach the next test.
afterEach(() => {
  clearPage();
  states.showGenericAccounts = false;
  vi.unstubAllGlobals();
});

/**
 * Static, because these posts are passed in directly and were never put into the store.
 */
const show = (notification: DisplayGroup) =>
  draw(<NotificationItem notification={{ id: String(++number), ...notification }} isStatic />);
const getText = () => find(".notification").textContent ?? "";

// The remainder follows from the numbers: 50 people of whom 8 are named leave 42, and 10 left over
// from 40 mean that 30 are accounted for.
it.each([
  ["only liked", { type: "favourite+reblog", _accounts: people(3) }, "3 people liked your post.", undefined],
  ["forty", { type: "favourite", _accounts: people(40) }, "40 people liked your post.", "+10"],
  [
    "followed, more than the server names",
    { type: "follow", _accounts: people(8), notificationsCount: 50, _groupKeys: ["follow-1"] },
    "50 people followed you.",
    "+42",
  ],
  ["did something unknown", { type: "wink" }, "[Unknown notification type: wink]", undefined],
])("people who %s", (_what, group, sentence, more) => {
  // Only the likes have a post; the follow and the unknown type go without.
  const status = group.type.startsWith("favourite")
    ? createStatus("9", { account: people(1)[0] })
    : undefined;
  show({ ...group, status } as DisplayGroup);
  expect(getText()).toContain(sentence);
  if (more) expect(find(".notification-people").textContent).toContain(more);
  // People on other servers are sent this address.
  if (status) expect(find(".status-link").getAttribute("href")).toBe("#/a.example/s/9");
  for (const link of document.querySelectorAll("a")) expect(link.href).not.toMatch(/^javascript/);
});

it("of several posts each says for itself that there is more of it", () => {
  const posts = ["7", "8"].map((id) => createStatus(id, { account: people(1)[0] }));
  show({ type: "favourite", _accounts: people(1), _statuses: posts, status: posts[0] } as DisplayGroup);
  const links = [...document.querySelectorAll(".status-link")];
  expect(links).toHaveLength(2);
  for (const link of links) {
    // Stands where the words do.
    const words = document.createElement("i");
    // An absolutely positioned element has its nearest positioned ancestor as offsetParent. If
    // that is the link, each link is positioned itself and can hold its own marker for more text.
    words.style.position = "absolute";
    link.append(words);
    expect(words.offsetParent).toBe(link);
  }
});

it("a malformed notification costs its own line only", () => {
  // The broken item logs what it caught, which is expected here and kept out of the output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  draw(
    <>
      <NotificationItem notification={{ id: "x", type: "follow", account: { id: "p" } as never }} />
      <NotificationItem notification={{ id: "y", type: "wink" }} />
    </>,
  );
  expect(document.querySelectorAll(".notification")).toHaveLength(1);
});

it("the list of a crowd goes on until every group of the server has ended", async () => {
  // Person p1 is in both groups and has to come out once, with both types. The group says 3
  // notifications but brings 2 accounts, so the rest must be fetched.
  answers["GET /api/v2/notifications/favourite-9/accounts"] = [{ id: "p0" }, { id: "p1" }];
  answers["GET /api/v2/notifications/reblog-9/accounts"] = [{ id: "p1" }];
  const _groupKeys = ["favourite-9", "reblog-9"];
  show({ type: "follow", _accounts: people(2), notificationsCount: 3, _groupKeys });
  find(".notification-subject").click();
  // The state is false when no list is asked for; turning that into undefined lets the optional
  // calls below work.
  const request = states.showGenericAccounts || undefined;
  const page = await request?.fetchAccounts?.(true);
  expect(page).toMatchObject({
    done: true,
    value: [{ id: "p0" }, { id: "p1", _types: ["favourite", "reblog"] }],
  });
});

it("a request to another account is answered by that one, also when the first answer was lost", async () => {
  answers["GET /api/v1/notifications/5"] = {
    id: "5",
    type: "follow_request",
    account: people(1)[0],
  };
  // The POST gets no answer of its own. Only this relationship tells that the request was
  // accepted.
  answers["GET /api/v1/accounts/relationships"] = [{ id: "p0", followed_by: true, requested_by: false }];
  draw(<RoutedNotificationHandler />);
  await act(async () => {
    states.routeNotification = { id: "5", accessToken: "token-b" };
  });
  await vi.waitFor(() => find(".notification-peek .follow-request-buttons"));
  expect(document.body.textContent).toContain("This notification is from your other account.");
  // The first button is the accepting one, as the path below confirms.
  find(".follow-request-buttons button").click();
  await vi.waitFor(() => expect(requests.some(({ method }) => method === "POST")).toBe(true));
  const answer = requests.find(({ method }) => method === "POST");
  // Host and token together prove that the other account spoke, not the current one.
  expect([answer?.url.host, answer?.token]).toEqual(["b.example", "token-b"]);
  expect(answer?.url.pathname).toBe("/api/v1/follow_requests/p0/authorize");
});

it("what came to the user's other account on the same server is answered in a tab that speaks for that one", async () => {
  // Replaced so that no real tab opens and the address can be read from the call.
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const [account] = people(1);
  const status = { id: "9", content: "<p>Who are you?</p>", visibility: "public", account, mentions: [] };
  answers["GET /api/v1/notifications/6"] = { id: "6", type: "mention", account, status };
  draw(<RoutedNotificationHandler />);
  await act(async () => {
    states.routeNotification = { id: "6", accessToken: "token-pen-name" };
  });
  await vi.waitFor(() => find(".notification-peek .status"));
  // Cancelable, so a handler that took over the menu would show in defaultPrevented. False, and no
  // menu in the page, mean that the browser's own menu is left alone.
  const press = new PointerEvent("contextmenu", { bubbles: true, cancelable: true });
  act(() => void find(".notification-peek .status").dispatchEvent(press));
  expect([press.defaultPrevented, document.querySelector("[role=menu]")]).toEqual([false, null]);
  find(".notification-peek .content").click();
  const [address] = open.mock.calls[0] ?? [];
  // The account and server stand before the hash, the post's route after it.
  expect(String(address)).toContain("?account=2&instance=a.example#/a.example/s/9");
  open.mockRestore();
});
