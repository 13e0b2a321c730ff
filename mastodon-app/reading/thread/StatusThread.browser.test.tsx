import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { LoggedInProvider } from "../../core/start/loggedIn.ts";
import { provideSheets } from "../../core/start/sheets.ts";
import { barPerson, unbarPerson } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import { getStatus, updateStatus } from "../../core/state/statuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { PostKeys } from "../post/lateParts.tsx";
import { StatusPage } from "./StatusPage.tsx";

const OWN = "one.example";
const AUTHOR = { id: "a", acct: "ann", username: "ann", display_name: "Ann <b>Bo</b>" };

/** A post as a server writes it */
const post = (id: string, more: object = {}) => ({
  id,
  content: `<p>Words of ${id}</p>`,
  account: AUTHOR,
  visibility: "public",
  created_at: "2026-01-01T00:00:00Z",
  url: `https://far.example/@ann/${id}`,
  media_attachments: [],
  replies_count: 0,
  ...more,
});

const reply = (id: string, to: string, more: object = {}) =>
  post(id, {
    in_reply_to_id: to,
    in_reply_to_account_id: "a",
    account: { ...AUTHOR, id: "b", username: "bea", display_name: "Bea" },
    ...more,
  });

let requests: TestRequest[];
let answers: Record<string, unknown>;

function OpenPost() {
  const { pathname } = useLocation();
  const [, server, id] = /^\/(?:([^/]+)\/)?s\/(.+)$/.exec(pathname) ?? [];
  return id ? <StatusPage id={id} instance={server} /> : null;
}

async function open(path: string) {
  await act(async () => {
    location.hash = path;
    await new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
  });
}

const getText = () => find(".status-deck").textContent ?? "";
const press = (key: string, target: EventTarget = document.activeElement ?? document.body) =>
  act(async () => {
    target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  });

beforeEach(() => {
  location.hash = "/";
  localStorage.accounts = JSON.stringify([createAccount("me", OWN)]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
  answers = {};
  requests = stubServer(({ url }) => answers[url.pathname.replace("/api/v1/statuses/", "")] as object);
  draw(
    <LoggedInProvider value={true}>
      <OpenPost />
    </LoggedInProvider>,
  );
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  for (const key of Object.keys(states.statuses)) delete states.statuses[key];
});

it("a late answer stays with the post that it was asked for", async () => {
  let release = (_context: object) => {};
  answers = {
    1: post("1"),
    2: post("2"),
    "1/context": new Promise<object>((resolve) => {
      release = resolve;
    }),
    "2/context": { ancestors: [], descendants: [reply("21", "2")] },
  };
  await open("/s/1");
  await open("/s/2");
  await expect.poll(getText).toContain("Words of 21");
  await act(async () => release({ ancestors: [], descendants: [reply("11", "1")] }));
  expect(getText()).not.toContain("Words of 11");
  expect(document.querySelectorAll(".hero")).toHaveLength(1);
});

it("a thread is out of reach as long as a picture covers it, and not beside one", async () => {
  const picture = { id: "m", type: "image", url: "data:," };
  answers = { 1: post("1", { media_attachments: [picture] }), "1/context": {} };
  await page.viewport(390, 700);
  await open("/s/1");
  await expect.poll(getText).toContain("Words of 1");
  const isInert = () => find(".status-deck").inert;
  expect(isInert()).toBe(false);
  await open("/s/1?media-only=1");
  await open("/s/1?media=1");
  await expect.poll(isInert).toBe(true);
  await page.viewport(1280, 700);
  await expect.poll(isInert).toBe(false);
  await page.viewport(390, 700);
  await expect.poll(isInert).toBe(true);
  await open("/s/1");
  await expect.poll(isInert).toBe(false);
});

it("an answer that fills the view says that there is a post above it", async () => {
  answers = {
    2: reply("2", "1", { content: "<p>Words</p>".repeat(50) }),
    "2/context": { ancestors: [post("1")], descendants: [] },
  };
  await open("/s/2");
  await expect.poll(getText).toContain("Words of 1");
  const deck = find(".status-deck");
  Object.assign(deck.style, { height: "400px", overflow: "auto" });
  const getButton = () => document.querySelector(".thread-top");
  await expect.poll(getButton).toBeNull();
  // Its post begins right below the header.
  const top = find(".hero").getBoundingClientRect().top - deck.getBoundingClientRect().top;
  deck.scrollTop = top - 56;
  await expect.poll(getButton).not.toBeNull();
});

it("the window is named after who says what, as text", async () => {
  answers = { 1: post("1", { content: `<p>${"🦊".repeat(65)}</p>` }), "1/context": {} };
  states.currentLocation = "/s/1";
  await open("/s/1");
  await expect.poll(() => document.title).toContain(`Ann Bo: "${"🦊".repeat(64)}…"`);
});

it("replies that can't be had are asked for again, when the user wants it or the network is back", async () => {
  answers = { 1: post("1", { replies_count: 2 }) };
  await open("/s/1");
  await expect.poll(getText).toContain("Unable to load replies.");
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
  expect(document.querySelector('[title="Go to main post"]')).toBeNull();
  answers["1/context"] = { ancestors: [], descendants: [reply("11", "1")] };
  await expect
    .poll(() => {
      dispatchEvent(new Event("online"));
      return getText();
    })
    .toContain("Words of 11");
  expect(getText()).not.toContain("Unable to load replies.");
});

it("whoever is blocked leaves the thread at once, also out of the cards that quote them", async () => {
  const bob = { ...AUTHOR, id: "c", acct: "bob@b.example", url: "https://b.example/@bob" };
  const quote = { state: "accepted", quoted_status: post("9", { account: bob }) };
  answers = {
    1: post("1"),
    "1/context": {
      ancestors: [],
      descendants: [reply("11", "1", { account: bob }), reply("12", "1", { quote })],
    },
  };
  await open("/s/1");
  await expect.poll(getText).toMatch(/Words of 11.*Words of 12.*Words of 9/);
  await act(async () => barPerson(bob));
  expect(getText()).not.toMatch(/Words of (11|9)/);
  expect(getText()).toMatch(/Words of 12.*hidden because you've blocked @bob@b\.example/);
  await act(async () => unbarPerson(bob));
  expect(getText()).toMatch(/Words of 11.*Words of 12.*Words of 9/);
});

it("the warning of an opened post opens by itself, not that of a post in it", async () => {
  const quote = { state: "accepted", quoted_status: post("9", { spoiler_text: "Graphic" }) };
  answers = {
    1: post("1", { quote }),
    2: post("2", { quote, spoiler_text: "Long" }),
    "1/context": {},
    "2/context": {},
  };
  const listOpened = () => Object.keys(states.spoilers);
  await open("/s/1");
  await expect.poll(getText).toContain("Graphic");
  await new Promise((resolve) => setTimeout(resolve, 1100));
  await open("/s/2");
  await expect.poll(listOpened).toEqual(["2"]);
});

it("a like given since the thread was loaded survives a look at the post's old versions", async () => {
  const edits = ["2026-01-01", "2026-01-03"].map((day) => ({ content: `On ${day}`, created_at: day }));
  answers = {
    1: post("1", { edited_at: "2026-01-03", replies_count: 2 }),
    "1/context": {
      ancestors: [],
      descendants: [
        reply("11", "1", { created_at: "2026-01-02" }),
        reply("12", "1", { created_at: "2026-01-04" }),
      ],
    },
    "1/history": edits,
  };
  await open("/s/1");
  await expect.poll(getText).toContain("Words of 12");
  updateStatus("11", OWN, { favourited: true });
  await act(async () => find(".thread-head > :last-child button").click());
  const item = [...document.querySelectorAll<HTMLElement>("[role=menuitem]")].find(({ textContent }) =>
    textContent?.includes("View Edit History"),
  );
  await act(async () => item?.click());
  await expect.poll(() => find(".edit-history-controls").textContent).toContain("2 / 2");
  expect(getText()).not.toContain("Words of 11");
  await act(async () => find(".edit-history-controls button").click());
  await expect.poll(getText).toContain("Words of 11");
  expect(getText()).toContain("On 2026-01-01");
  expect(getStatus("11", OWN)?.favourited).toBe(true);
  // Escape closes what is on top: the menu, then the history, and the post last.
  await act(async () => find(".thread-head > :last-child button").click());
  await press("Escape", find("[role=menuitem]"));
  expect(document.querySelector(".edit-history-controls")).not.toBeNull();
  await press("Escape");
  expect(document.querySelector(".edit-history-controls")).toBeNull();
  expect(document.querySelector(".status-deck")).not.toBeNull();
});

it("the way to the user's own server leads nowhere once the post is closed", async () => {
  let release = (_answer: object) => {};
  answers = {
    1: post("1"),
    "1/context": {},
    "/api/v2/search": new Promise<object>((resolve) => {
      release = resolve;
    }),
  };
  await open("/far.example/s/1");
  await expect.poll(() => document.querySelector(".post-status-banner button:enabled")).not.toBeNull();
  await act(async () => find(".post-status-banner button").click());
  await press("Escape");
  await expect.poll(() => location.hash).toBe("#/");
  await act(async () => release({ accounts: [], hashtags: [], statuses: [post("99")] }));
  expect(location.hash).toBe("#/");
  expect(requests.some(({ url }) => url.pathname === "/api/v2/search")).toBe(true);
});

it("whoever logs in from below a post comes back to it, also from another server", async () => {
  answers = { 1: post("1"), "1/context": {} };
  draw(
    <LoggedInProvider value={false}>
      <OpenPost />
    </LoggedInProvider>,
  );
  await open("/s/1");
  await expect.poll(getText).toContain("You're not logged in.");
  find(".post-status-banner a").click();
  expect(sessionStorage.loginRedirect).toBe(`/${OWN}/s/1`);
});

it("a closed post isn't opened again by Back, nor are those that led to it", async () => {
  const start = navigation.currentEntry?.key;
  await open(`/${OWN}/s/1`);
  await open(`/${OWN}/s/2?media=1`);
  await open(`/${OWN}/s/3`);
  await press("Escape");
  await expect.poll(() => navigation.currentEntry?.key).toBe(start);
  expect(document.querySelector(".status-deck")).toBeNull();
});

it("a post that is closed by two quick presses leads to the page behind it, not further back", async () => {
  await open("/l");
  states.prevLocation = { pathname: "/l", search: "" };
  onTestFinished(() => {
    states.prevLocation = null;
  });
  await open(`/${OWN}/s/1`);
  const post = navigation.currentEntry?.key ?? "";
  const steps: string[] = [];
  const note = () => steps.push(location.hash);
  navigation.addEventListener("currententrychange", note);
  onTestFinished(() => navigation.removeEventListener("currententrychange", note));
  const close = find(".deck-close");
  close.click();
  close.click();
  await expect.poll(() => steps).toContain("#/l");
  // Takes its turn behind the steps that are still under way.
  await act(async () => void (await navigation.traverseTo(post).finished));
  expect(steps).toEqual(["#/l", `#/${OWN}/s/1`]);
});

it("j and k walk through a thread, x opens the replies below a post, and typing is left alone", async () => {
  const long = { content: `<p>${"word ".repeat(200)}</p>` };
  const replies = Array.from({ length: 12 }, (_, index) => reply(`1${index}`, "1", long));
  const answered = replies.map(({ id }) => reply(`${id}9`, id, { ...long, in_reply_to_account_id: "b2" }));
  answers = { 1: post("1"), "1/context": { ancestors: [], descendants: [...replies, ...answered] } };
  await open("/s/1");
  await expect.poll(() => document.querySelectorAll("details.replies").length).toBe(12);
  await press("j");
  await press("j");
  expect(document.activeElement?.closest("li")?.className).toContain("descendant");
  await press("x");
  expect(document.querySelectorAll("details[open]")).toHaveLength(1);
  const field = document.createElement("input");
  document.body.append(field);
  field.focus();
  await press("Backspace", field);
  expect(location.hash).toBe("#/s/1");
});

it("whoever answers a post before it has come doesn't like it by typing on", async () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  const server = Promise.withResolvers<object>();
  answers = { 1: server.promise, "1/context": { ancestors: [], descendants: [] } };
  await PostKeys.preload();
  await open("/s/1");
  await press("r");
  server.resolve(post("1"));
  const isHeard = () =>
    !find(".status-deck").dispatchEvent(new KeyboardEvent("keydown", { key: "x", cancelable: true }));
  await expect.poll(isHeard).toBe(true);
  await press("l");
  clock.mockReturnValue(2000);
  await press("d");
  const getChanges = () =>
    requests.filter(({ method }) => method === "POST").map(({ url }) => url.pathname.split("/").at(-1));
  await expect.poll(getChanges).toContain("bookmark");
  expect(getChanges()).toEqual(["bookmark"]);
});

it("whoever presses 'r' too early and leaves by Escape can like another post at once", async () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  answers = { 1: new Promise<object>(() => {}), 2: post("2"), "2/context": {} };
  await PostKeys.preload();
  await open("/s/1");
  await press("r");
  await press("Escape");
  await expect.poll(() => location.hash).toBe("#/");
  await open("/s/2");
  await expect.poll(getText).toContain("Words of 2");
  await press("l");
  await expect.poll(() => requests.some(({ url }) => url.pathname.endsWith("/2/favourite"))).toBe(true);
});

const picture = (id: string) => ({ id, type: "image", url: `https://one.example/${id}.png`, meta: {} });

it.each([
  ["past the last picture shows the last", [picture("p"), picture("q")], "9", "q"],
  ["of a post whose pictures are gone shows the post", [], "1", undefined],
  ["that is no number shows the post", [picture("p")], "x", undefined],
])("an address %s", async (_what, files, media, shown) => {
  provideSheets({
    MediaModal: ({ mediaAttachments, index = 0 }) => <output>{mediaAttachments[index]?.id}</output>,
  });
  answers = { 1: post("1", { media_attachments: files }), "1/context": {} };
  await open(`/s/1?media=${media}`);
  await expect.poll(getText).toContain("Words of 1");
  await expect.poll(() => document.querySelector("output")?.textContent).toBe(shown);
});

/** A picture that loads */
const SEEN = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";

it("a picture that was pressed twice beside its thread closes at once", async () => {
  provideSheets({
    MediaModal: ({ onClose }) => <button type="button" class="shut" onClick={() => onClose()} />,
  });
  answers = { 1: post("1", { media_attachments: [{ ...picture("p"), url: SEEN }] }), "1/context": {} };
  await open("/s/1");
  await expect.poll(() => document.querySelector("a.media")).not.toBeNull();
  for (let presses = 0; presses < 2; presses++) {
    await act(async () => find("a.media").click());
    await expect.poll(() => document.querySelector(".shut")).not.toBeNull();
  }
  await act(async () => find(".shut").click());
  await expect.poll(() => location.hash).toBe("#/s/1");
});

it("replies that stand open stay open when another one makes them many", async () => {
  const long = { content: `<p>${"word ".repeat(80)}</p>` };
  const below = Array.from({ length: 9 }, (_, index) =>
    reply(`2${index}`, "11", { ...long, in_reply_to_account_id: "c" }),
  );
  answers = {
    1: post("1"),
    "1/context": { ancestors: [], descendants: [reply("11", "1"), ...below.slice(1)] },
  };
  await open("/s/1");
  await expect.poll(() => document.querySelector("div.replies")).not.toBeNull();
  answers["1/context"] = {
    ancestors: [],
    descendants: [reply("11", "1"), ...below.slice(1), reply("30", "11", { in_reply_to_account_id: "c" })],
  };
  await act(async () => {
    states.reloadStatusPage++;
  });
  await expect.poll(getText).toContain("Words of 30");
  expect(find<HTMLDetailsElement>("details.replies").open).toBe(true);
});

it("a reload asks the server that the thread came from, not what was kept of its answer", async () => {
  const address = "https://far.example/api/v1/statuses/1/context";
  const cache = await caches.open("api");
  await cache.put(address, Response.json({}));
  answers = { 1: post("1"), "1/context": { ancestors: [], descendants: [reply("11", "1")] } };
  await open("/far.example/s/1");
  await expect.poll(getText).toContain("Words of 11");
  await act(async () => {
    states.reloadStatusPage++;
  });
  await expect.poll(() => cache.match(address)).toBeUndefined();
  await caches.delete("api");
});

it("the place in an author's row of posts is counted anew for each thread", async () => {
  const own = { account: AUTHOR, in_reply_to_account_id: "a" };
  answers = {
    1: post("1"),
    "1/context": { ancestors: [], descendants: [reply("11", "1", own), reply("12", "11", own)] },
    2: post("2"),
    "2/context": { ancestors: [], descendants: [reply("21", "2"), reply("22", "21", { account: AUTHOR })] },
  };
  states.statusThreadNumber[`${OWN}/11`] = 2;
  states.statusThreadNumber[`${OWN}/2`] = 1;
  await open("/s/1");
  await expect.poll(getText).toContain("2/3");
  await open("/s/2");
  await expect.poll(getText).toContain("Words of 22");
  expect(getText()).not.toContain("1/3");
});

it("a server that sends the whole conversation puts no stranger's branch around a post", async () => {
  const [root, side, hero] = [post("1"), reply("2", "1"), reply("3", "1")];
  const descendants = [reply("4", "2"), reply("5", "3"), reply("6", "5"), reply("7", "1")];
  answers = { 3: hero, "3/context": { ancestors: [root, side], descendants } };
  await open("/s/3");
  await expect.poll(getText).toContain("Words of 6");
  expect(getText().match(/Words of \d/g)).toEqual(["1", "3", "5", "6"].map((id) => `Words of ${id}`));
  expect(getText()).not.toContain("hidden or gone");
});

it("posts above a missing one stay", async () => {
  answers = {
    4: reply("4", "3"),
    "4/context": { ancestors: [post("1"), reply("3", "2")], descendants: [] },
  };
  await open("/s/4");
  await expect.poll(getText).toContain("Words of 1");
});
