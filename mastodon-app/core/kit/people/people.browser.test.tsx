import "../../../styles/base.css";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { stubServer } from "../../api/testServer.ts";
import { states } from "../../state/states.ts";
import { clearPage, createPicture, draw, find } from "../testPage.tsx";
import { Avatar } from "./Avatar.tsx";
import { EmojiText } from "./EmojiText.tsx";
import { type NamedAccount, NameText } from "./NameText.tsx";

const open = vi.fn();

beforeEach(() => {
  vi.stubGlobal("open", open);
  open.mockClear();
  states.showAccount = false;
});

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

const ann: NamedAccount = {
  id: "7",
  acct: "ann@b.example",
  username: "ann",
  displayName: "Ann Bell",
  url: "https://b.example/@ann",
};

describe("the picture of an account", () => {
  it("gets no circle behind it when a tenth of it is see-through, the second time at once", async () => {
    const [solid, clear] = [createPicture(100, 5), createPicture(100, 25)];
    const drawBoth = () =>
      draw(
        <>
          <Avatar key={Math.random()} url={createPicture(100)} />
          <Avatar key={Math.random()} url={solid} />
          <Avatar key={Math.random()} url={clear} />
        </>,
      );
    const listMarks = () =>
      [...document.querySelectorAll(".avatar")].map((avatar) => avatar.matches(".has-alpha"));
    drawBoth();
    await expect.poll(listMarks).toEqual([false, false, true]);
    drawBoth();
    expect(listMarks()).toEqual([false, false, true]);
  });

  it("comes also from a server that lets nobody read it, and leaves its place when it doesn't come", async () => {
    draw(<Avatar url="data:image/png;base64,AAAA" size="l" alt="Ann" />);
    const image = find<HTMLImageElement>("img");
    expect(image.crossOrigin).toBe("anonymous");
    await expect.poll(() => image.crossOrigin).toBeNull();
    const { width, height } = find(".avatar").getBoundingClientRect();
    expect([width, height, getComputedStyle(image).opacity]).toEqual([24, 24, "0"]);
  });
});

describe("a name", () => {
  it.each([
    ["Ann", "Ann"],
    ["A N N :cat:", "A N N "],
    ["ÄNN", "ÄNN"],
    ["ann@b.example", "ann@b.example"],
    ["✿ Ann ✿", "✿ Ann ✿"],
    ["Ann Bell", "Ann Bell @ann"],
    // The first word in Cyrillic
    ["Тео Ann", "Тео Ann @ann"],
    ["", "ann"],
  ])("%j says who it is once", (displayName, shown) => {
    const emojis = [
      { shortcode: "cat", url: createPicture(4), staticUrl: createPicture(4), visibleInPicker: true },
    ];
    draw(<NameText account={{ ...ann, displayName, emojis }} />);
    expect(find(".name-text").textContent).toBe(shown);
  });

  it.each<[string, string, MouseEventInit, unknown]>([
    ["a press opens the account's sheet", "click", {}, "sheet"],
    ["the middle button opens a new window", "auxclick", { button: 1 }, "window"],
    ["Ctrl opens a new window", "click", { ctrlKey: true }, "window"],
    ["Shift follows the address", "click", { shiftKey: true }, "link"],
    ["the right button is the browser's", "auxclick", { button: 2 }, "link"],
  ])("%s", (_what, type, init, expected) => {
    draw(<NameText account={ann} instance="a.example" />);
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, ...init });
    document.body.addEventListener(type, (reached) => reached.preventDefault(), { once: true });
    const wasReached = vi.fn();
    document.body.addEventListener(type, wasReached, { once: true });
    find(".name-text b").dispatchEvent(event);
    const done = states.showAccount ? "sheet" : open.mock.calls.length > 0 ? "window" : "link";
    expect(done).toBe(expected);
    expect(wasReached).toHaveBeenCalledTimes(expected === "link" ? 1 : 0);
    if (expected === "window") expect(open).toHaveBeenCalledWith("#/a.example/a/7", "_blank");
  });

  it("takes little room however long it is", () => {
    const emojis = [{ shortcode: "a", url: "", staticUrl: "", visibleInPicker: true }];
    draw(<NameText account={{ ...ann, displayName: ":a:".repeat(20_000), emojis }} />);
    expect(document.querySelectorAll("img").length).toBeLessThan(100);
    draw(<NameText account={{ ...ann, displayName: `a${"🦊".repeat(20_000)}` }} />);
    expect(find(".name-text b").textContent).toMatch(/^a🦊{99}…$/u);
  });

  it("leads nowhere when its address is a script", () => {
    draw(<NameText account={{ ...ann, url: "javascript:alert(1)" }} external />);
    expect(find(".name-text").hasAttribute("href")).toBe(false);
  });
});

describe("emoji that an account's own server knows", () => {
  const answer = (name: string) => ({
    tag: [{ type: "Emoji", name: `:${name}:`, icon: { url: createPicture(4) } }, { type: "Hashtag" }, null],
  });

  it("come from there, each in its own account's name", async () => {
    const release: Record<string, () => void> = {};
    stubServer(async ({ url }) => {
      await new Promise<void>((resolve) => {
        release[url.host] = resolve;
      });
      return url.host === "c.example" ? null : answer("cat");
    });
    const drawName = (host: string) =>
      draw(<EmojiText text=":cat: Ann" resolverURL={`https://${host}/ann`} />);
    drawName("a.example");
    expect(document.body.textContent).toBe(" Ann");
    await expect.poll(() => Object.keys(release)).toEqual(["a.example"]);
    drawName("c.example");
    await expect.poll(() => Object.keys(release)).toEqual(["a.example", "c.example"]);
    release["a.example"]?.();
    release["c.example"]?.();
    await expect.poll(() => document.body.textContent).toBe(":cat: Ann");
    expect(document.querySelector("img")).toBeNull();
    drawName("a.example");
    expect(find<HTMLImageElement>("img").alt).toBe("cat");
  });

  it("cost only a few requests, however many that server lists", async () => {
    const icon = { url: "https://victim.example/a.gif", mediaType: "image/gif" };
    const tag = Array.from({ length: 1000 }, (_, index) => ({ type: "Emoji", name: `:e${index}:`, icon }));
    const requests = stubServer(({ url }) => (url.host === "d.example" ? { tag } : null));
    draw(<EmojiText text=":e150: Ann" resolverURL="https://d.example/ann" />);
    await expect.poll(() => find<HTMLImageElement>("img").alt).toBe("e150");
    expect(requests.length).toBe(2);
  });
});

it("custom emoji whose pictures are gone leave their line as high as it was, and say their name", async () => {
  const emojis = [{ shortcode: "lost_cup_of_tea", url: "data:image/png;base64,AAAA" }];
  const text = ":lost_cup_of_tea: and :lost_cup_of_tea:";
  draw(<p style={{ font: "16px/20px sans-serif" }}>{<EmojiText text={text} emojis={emojis} />}</p>);
  await expect.poll(() => document.querySelectorAll("[data-is-lost]").length).toBe(2);
  expect(find("p").getBoundingClientRect().height).toBeLessThan(26);
  expect(find("img").getBoundingClientRect().width).toBeGreaterThan(50);
});
