import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { states } from "../state/states.ts";
import { listenUncovered } from "../util/uncoverPage.ts";
import { enhanceContent } from "./enhanceContent.ts";
import { type ContentLinkOptions, handleContentLinks } from "./handleContentLinks.ts";
import { isSameURL } from "./isSameURL.ts";

const mention = (url: string, acct: string) => ({ url, acct, username: acct.split("@")[0] ?? "" });

const OPTIONS: ContentLinkOptions = {
  instance: "a.example",
  mentions: [
    mention("https://b.example/@alice", "alice@b.example"),
    mention("https://c.example/@alice", "alice@c.example"),
  ],
  statusURL: "https://a.example/@me/1",
  taggedCollections: [{ id: "7", url: "https://a.example/collections/7/" }],
};

/** The browser's own answer still is that of a phone when another file has tried touch in it before. */
const setHover = (matches: boolean) => vi.stubGlobal("matchMedia", () => ({ matches }));

beforeEach(() => {
  setHover(true);
  location.hash = "#/home";
  states.showAccount = false;
  states.showOpenLink = false;
  states.showMediaModal = false;
  states.prevLocation = null;
  states.unfurledLinks["https://b.example/@alice/9"] = {
    id: "9",
    instance: "b.example",
    url: "/b.example/s/9",
  };
  states.unfurledLinks["https://a.example/@me/1"] = { id: "1", instance: "a.example", url: "/a.example/s/1" };
});

afterEach(() => {
  vi.unstubAllGlobals();
  document.body.replaceChildren();
  location.hash = "";
});

/** Presses the link of a post. Tells whether the browser would follow it. */
function press(html: string, options: ContentLinkOptions = OPTIONS, init: MouseEventInit = {}): boolean {
  const content = document.createElement("div");
  content.innerHTML = enhanceContent(html);
  content.addEventListener("click", handleContentLinks(options));
  const follow = vi.fn((event: Event) => event.preventDefault());
  document.body.append(content);
  document.body.addEventListener("click", follow, { once: true });
  const target = content.querySelector("a span, a") ?? content;
  target.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ...init }));
  document.body.removeEventListener("click", follow);
  content.remove();
  return follow.mock.calls.length > 0;
}

const link = (text: string, address: string, attributes = "") =>
  `<p>${`<a href="${address}" ${attributes}>${text}</a>`}</p>`;

describe("people", () => {
  it.each([
    ["by their address", link("@alice", "https://c.example/@alice"), "alice@c.example"],
    [
      "by name, on the host that the link names",
      link("@alice", "https://c.example/users/alice"),
      "alice@c.example",
    ],
    ["by name alone", link("@alice", "https://d.example/alice"), "alice@b.example"],
    [
      "with the sign before the link",
      `<p>@${'<a href="https://c.example/@alice">alice</a>'}</p>`,
      "alice@c.example",
    ],
    ["that the post doesn't list", link("@bob", "https://d.example/@bob"), "https://d.example/@bob"],
  ])("open in a sheet: %s", (_how, html, account) => {
    expect(press(html)).toBe(false);
    expect(states.showAccount).toEqual({ account, instance: "a.example" });
  });

  it("open also in a preview, where nothing else does", () => {
    expect(press(link("@alice", "https://c.example/@alice"), { ...OPTIONS, previewMode: true })).toBe(false);
    expect(press(link("#moss", "https://a.example/tags/moss"), { ...OPTIONS, previewMode: true })).toBe(true);
  });

  it.each([{ ctrlKey: true }, { metaKey: true }, { shiftKey: true }, { button: 1 }])(
    "are left to the browser with %j",
    (init) => {
      expect(press(link("@alice", "https://c.example/@alice"), OPTIONS, init)).toBe(true);
      expect(states.showAccount).toBe(false);
    },
  );
});

it.each([
  ["a hashtag", link("#moss", "https://b.example/tags/moss"), "#/a.example/t/moss"],
  [
    "a hashtag that looks like a path",
    link("#50%/../x", "https://b.example/tags/x"),
    "#/a.example/t/50%25%2F..%2Fx",
  ],
  ["a collection", link("My people", "https://a.example/collections/7"), "#/a.example/c/7"],
  ["a known post", link("this one", "https://b.example/@alice/9"), "#/b.example/s/9"],
])("%s opens inside the client, and the sheet with the link goes", (_what, html, hash) => {
  const leave = vi.fn();
  onTestFinished(listenUncovered(leave));
  expect(press(html)).toBe(false);
  expect(location.hash).toBe(hash);
  expect(leave).toHaveBeenCalledOnce();
});

it("a post opens over the page it was found on, but its own address leads out", () => {
  location.hash = "#/search?q=moss";
  press(link("this one", "https://b.example/@alice/9"));
  expect(states.prevLocation).toEqual({ pathname: "/search", search: "?q=moss" });
  expect(press(link("source", "https://a.example/@me/1"))).toBe(true);
});

it("by touch a link that hides where it leads is shown first", () => {
  setHover(false);
  expect(press(link("free money", "https://www.evil.example/x"))).toBe(false);
  expect(states.showOpenLink).toEqual({ url: "https://www.evil.example/x", linkText: "free money" });
  expect(press(link("see Good.example", "https://www.good.example/x"))).toBe(true);
  for (const text of [
    "https://bank.example/account/security/check/evil.example",
    "https://bank.example/evil.example",
    "https://bank.example@evil.example/",
    'your bank <span class="invisible">evil.example</span>',
    "\u2067\u2066evil.example\u2069 \u2066bank.example\u2069\u2069",
    '<span dir="rtl"><span dir="ltr">evil.example</span> <span dir="ltr">bank.example</span></span>',
  ]) {
    expect(press(link(text, "https://evil.example/x")), text).toBe(false);
  }
  const long = "https://www.bücher.example/a/very/long/way/to/a/page";
  expect(press(link(long, long))).toBe(true);
  setHover(true);
  expect(press(link("free money", "https://www.evil.example/x"))).toBe(true);
});

it.each([
  ["https://a.example/x/?b=2&a=1#one", "https://a.example/x?a=1&b=2#two", true],
  ["https://a.example", "https://a.example/", true],
  ["https://a.example/x", "https://a.example/y", false],
  ["no address", "no address", true],
  ["", "", false],
])("%j and %j are the same: %s", (a, b, isSame) => {
  expect(isSameURL(a, b)).toBe(isSame);
});
