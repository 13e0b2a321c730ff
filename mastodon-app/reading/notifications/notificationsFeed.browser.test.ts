import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { barPerson } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { getNotifications, loadNotifications, notificationsFeed } from "./notificationsFeed.ts";

type Answer = (answer: Response) => void;
let waiting: { url: URL; answer: Answer }[];
let requests: TestRequest[];

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  vi.spyOn(console, "error").mockImplementation(() => {});
  waiting = [];
  requests = stubServer(({ url, method }) =>
    method === "GET" ? new Promise<Response>((answer) => waiting.push({ url, answer })) : {},
  );
});
afterEach(() => vi.unstubAllGlobals());

/** Releases the oldest request with one notification, or a failure. */
async function release(id: string | undefined, next = "") {
  await vi.waitFor(() => expect(waiting.length).toBeGreaterThan(0));
  const Link = next && `<https://a.example/api/v1/notifications?max_id=${next}>; rel="next"`;
  const item = { id, type: "wink", created_at: "2026-03-04T12:00:00.000Z" };
  waiting
    .shift()
    ?.answer(id ? Response.json([item], { headers: { Link } }) : Response.json({}, { status: 500 }));
}
const getIDs = () => getNotifications().map(({ id }) => id);

it("only the newest load changes the list, and only a first page takes the mark of news away", async () => {
  const first = loadNotifications(true);
  await release("9", "9");
  await first;
  expect(requests.at(-1)?.body).toEqual({ notifications: { last_read_id: "9" } });

  states.notificationsShowNew = true;
  const more = loadNotifications(false);
  await release("8", "8");
  await more;
  expect([getIDs(), states.notificationsShowNew]).toEqual([["9", "8"], true]);

  // A reload overtakes the next page and fails; that page is still to come.
  const overtaken = loadNotifications(false);
  const failing = loadNotifications(true);
  await release("7", "7");
  await release(undefined);
  await Promise.all([overtaken, failing]);
  expect([getIDs(), notificationsFeed.phase, states.notificationsShowNew]).toEqual([
    ["9", "8"],
    "error",
    true,
  ]);
  await loadNotifications(false);
  expect(getIDs()).toEqual(["9", "8", "7"]);

  const newest = loadNotifications(true);
  await release("10");
  await newest;
  expect([getIDs(), states.notificationsShowNew, notificationsFeed.hasMore]).toEqual([["10"], false, false]);
});

it("a page that nobody sees yet, drawn in advance for instance, marks nothing as read", async () => {
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  onTestFinished(() => visibility.mockRestore());
  states.notificationsShowNew = true;
  for (const id of ["20", "21"]) {
    const loading = loadNotifications(true);
    await release(id);
    await loading;
  }
  const listSent = () => requests.filter(({ method }) => method === "POST").map(({ body }) => body);
  expect([getIDs(), states.notificationsShowNew, listSent()]).toEqual([["21"], true, []]);

  // Another device has seen up to the next one meanwhile: the mark doesn't go back.
  visibility.mockReturnValue("visible");
  document.dispatchEvent(new Event("visibilitychange"));
  await release("22");
  await expect.poll(listSent).toEqual([{ notifications: { last_read_id: "22" } }]);
  expect(states.notificationsShowNew).toBe(false);
});

it("whoever is blocked leaves the list at once, also when nobody else is in it", async () => {
  const bob = { id: "b", acct: "bob", url: "https://b.example/@bob" };
  const status = { id: "1", content: "Insult", account: bob, media_attachments: [] };
  const loading = loadNotifications(true);
  await vi.waitFor(() => expect(waiting).toHaveLength(1));
  waiting.shift()?.answer(
    Response.json([
      { id: "12", type: "mention", created_at: "2026-03-04T12:00:00.000Z", account: bob, status },
      { id: "11", type: "wink", created_at: "2026-03-04T12:00:00.000Z", status: { id: "2" } },
    ]),
  );
  await loading;
  expect(getIDs()).toEqual(["12", "11"]);
  barPerson(bob);
  expect(getIDs()).toEqual(["11"]);

  const newest = loadNotifications(true);
  await vi.waitFor(() => expect(waiting).toHaveLength(1));
  waiting.shift()?.answer(Response.json([]));
  await newest;
  expect(getIDs()).toEqual([]);
});
