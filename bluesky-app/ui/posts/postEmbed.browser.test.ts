import { render } from "lit-html";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/post.css";
import "../../styles/lightbox.css";
import { KLIPY_GIF_HOSTNAME, OG_CARD_SERVICE_URL } from "../../core/config.ts";
import type { Router } from "../../core/router.ts";
import type { JoinLinkPreview, LabelDecision } from "../../core/wire.ts";
import { makeAccount, makePluginService } from "../testKit.ts";
import { type EmbeddedRecord, type EmbedView, postEmbedTemplate, recordEmbedTemplate } from "./postEmbed.ts";

const PIXEL = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
const place = document.createElement("div");
const go = vi.fn<Router["go"]>();
const onPostClick = vi.fn();
place.addEventListener("click", onPostClick);

interface TestImage {
  alt?: string;
  width?: number;
  height?: number;
}
const makeImage = ({ alt = "", width, height }: TestImage = {}, index = 0) => ({
  thumb: `${PIXEL}#${index}`,
  fullsize: `${PIXEL}#${index}`,
  alt,
  ...(width && height ? { aspectRatio: { width, height } } : {}),
});
const makeImages = (...images: TestImage[]) =>
  ({ $type: "app.bsky.embed.images#view", images: images.map(makeImage) }) as EmbedView;
const makeGallery = (...types: (string | undefined)[]) =>
  ({
    $type: "app.bsky.embed.gallery#view",
    items: types.map((type, index) => ({
      ...(type && { $type: type }),
      thumbnail: `${PIXEL}#${index}`,
      fullsize: `${PIXEL}#${index}`,
      alt: "",
    })),
  }) as unknown as EmbedView;
const makeLink = (uri: string, members: object = {}) =>
  ({
    $type: "app.bsky.embed.external#view",
    external: { uri, title: "A page", description: "", ...members },
  }) as EmbedView;
const makeLabel = (name: string, uri = "at://did:plc:q/app.bsky.feed.post/1") =>
  ({
    visibility: "warn",
    label: { uri, val: name, src: "did:plc:l", cts: "" },
    labelDefinition: { identifier: name, locales: [{ lang: "en", name, description: "" }] },
    labeler: null,
  }) as unknown as LabelDecision;

function makeQuote(members: object = {}, author: object = {}): EmbeddedRecord {
  return {
    $type: "app.bsky.embed.record#viewRecord",
    uri: "at://did:plc:q/app.bsky.feed.post/1",
    cid: "cid",
    author: makeAccount("q", author),
    value: { text: "Quoted words" },
    indexedAt: "2026-01-01T00:00:00.000Z",
    ...members,
  } as unknown as EmbeddedRecord;
}
const quoteOf = (record: unknown) => ({ $type: "app.bsky.embed.record#view", record }) as EmbedView;

function draw(embed: EmbedView, options: Partial<Parameters<typeof postEmbedTemplate>[0]> = {}): HTMLElement {
  const pluginService = makePluginService();
  render(postEmbedTemplate({ embed, isAuthenticated: true, pluginService, ...options }), place);
  return place;
}
function drawQuote(record: EmbeddedRecord, options: Partial<Parameters<typeof recordEmbedTemplate>[0]> = {}) {
  const pluginService = makePluginService();
  render(recordEmbedTemplate({ record, isAuthenticated: true, pluginService, ...options }), place);
  return place;
}
const getText = (selector: string) => place.querySelector(selector)?.textContent?.replace(/\s+/g, " ").trim();
const ratioOf = (element: Element | null | undefined) => {
  const { width, height } = element?.getBoundingClientRect() ?? { width: 0, height: 0 };
  return Number((width / height).toFixed(2));
};

beforeEach(async () => {
  await page.viewport(1280, 800);
  place.style.width = "520px";
  document.body.append(place);
  window.router = { go } as unknown as Router;
});
afterEach(() => {
  render(null, place);
  document.body.replaceChildren();
  vi.restoreAllMocks();
  go.mockReset();
  onPostClick.mockReset();
});

describe("pictures", () => {
  test("have their place before they load, whatever their number", () => {
    const getRatios = () => [...place.querySelectorAll(".post-image")].map(ratioOf);
    const single: [TestImage, number][] = [
      [{ width: 1600, height: 900 }, 1.78],
      [{ width: 100, height: 400 }, 0.5],
      [{}, 1],
    ];
    for (const [image, ratio] of single) {
      draw(makeImages(image));
      expect(getRatios()).toEqual([ratio]);
    }
    draw(makeImages({}, {}));
    expect(getRatios()).toEqual([1, 1]);
    draw(makeImages({}, {}, {}));
    const [first, ...others] = [...place.querySelectorAll(".post-image")];
    expect(ratioOf(first)).toBe(1);
    const column = others.map((image) => image.getBoundingClientRect());
    expect(column[0]?.left).toBe(column[1]?.left);
    expect(column[1]?.bottom).toBeCloseTo(first?.getBoundingClientRect().bottom ?? 0, 0);
    draw(makeImages({}, {}, {}, {}));
    expect(getRatios()).toEqual([1.5, 1.5, 1.5, 1.5]);
  });

  test("come as a strip only when a gallery holds several", () => {
    const image = "app.bsky.embed.gallery#viewImage";
    expect(draw(makeGallery(image, "example.film")).querySelectorAll(".num-images-1 img")).toHaveLength(1);
    expect(draw(makeGallery(image, undefined, image)).querySelectorAll("image-carousel img")).toHaveLength(3);
    expect(draw(makeGallery("example.film")).children).toHaveLength(0);
  });

  test("under a warning can be opened full screen once they are revealed, and never open the post", async () => {
    draw(makeImages({ alt: "Fog" }, {}), { mediaLabel: makeLabel("Graphic") });
    expect(place.querySelector("img")?.checkVisibility()).toBe(false);
    await userEvent.click(page.getByRole("button", { name: "Graphic" }));
    await userEvent.click(page.getByAltText("Fog"));
    await vi.waitFor(() => expect(document.querySelector(".lightbox-alt-text")?.textContent).toBe("Fog"));
    expect(onPostClick).not.toHaveBeenCalled();
  });

  test("get another warning when their label changes", () => {
    draw(makeImages({}), { mediaLabel: makeLabel("Graphic") });
    draw(makeImages({}), { mediaLabel: makeLabel("Spoiler") });
    expect(getText(".top-bar")).toContain("Spoiler");
  });
});

describe("films and links", () => {
  const film = { $type: "app.bsky.embed.video#view", cid: "c", playlist: "/film.mp4" };

  test("a film has controls that leave the post alone, a GIF plays by itself", async () => {
    draw({ ...film, alt: "A boat", aspectRatio: { width: 16, height: 9 } } as EmbedView);
    const video = place.querySelector("video");
    expect({ controls: video?.controls, muted: video?.muted, loop: video?.loop }).toEqual({
      controls: true,
      muted: true,
      loop: false,
    });
    expect(ratioOf(place.querySelector(".post-video"))).toBe(1.78);
    video?.click();
    await userEvent.click(page.getByText("ALT"));
    await vi.waitFor(() => expect(document.querySelector(".alt-text-dialog p")?.textContent).toBe("A boat"));
    expect(onPostClick).not.toHaveBeenCalled();
    await userEvent.keyboard("{Escape}");
    await vi.waitFor(() => expect(document.querySelector(".alt-text-dialog")).toBeNull());

    draw({ ...film, presentation: "gif" } as EmbedView);
    const gif = place.querySelector("video");
    expect({ controls: gif?.controls, muted: gif?.muted, loop: gif?.loop }).toEqual({
      controls: false,
      muted: true,
      loop: true,
    });
    expect(getText(".post-video")).toBe("");
    gif?.click();
    expect(onPostClick).toHaveBeenCalledOnce();
  });

  test("a GIF waits for those who want no motion", () => {
    vi.spyOn(window, "matchMedia").mockImplementation(
      (query) => ({ matches: query.includes("reduced-motion") }) as MediaQueryList,
    );
    draw({ ...film, presentation: "gif" } as EmbedView);
    const gif = place.querySelector("video");
    expect([gif?.autoplay, gif?.loop, gif?.controls]).toEqual([false, false, true]);
    gif?.click();
    expect(onPostClick).not.toHaveBeenCalled();
  });

  test("links play, show a player's card or lead out", () => {
    const gif = makeLink(`https://${KLIPY_GIF_HOSTNAME}/ii/a/b.gif?ww=480&hh=270&webm=c&mp4=d`);
    draw(gif, { mediaLabel: makeLabel("Graphic") });
    expect(place.querySelector("streaming-video")?.checkVisibility()).toBe(false);
    draw(gif);
    expect(place.querySelector("streaming-video")?.getAttribute("src")).toMatch(/\/ii\/a\/c\.webm$/);
    draw(makeLink("https://www.youtube.com/shorts/abcdefghijk"));
    expect(place.querySelector("youtube-embed")?.getAttribute("aspect-ratio")).toBe("0.5625");
    draw(makeLink("https://news.example/a?b", { title: "", description: "About fog" }));
    expect(getText(".external-link")).toBe("https://news.example/a?b About fog news.example");
    const endless = "\u0915a".repeat(30_000);
    draw(makeLink(`https://${"a".repeat(10_000)}.example/`, { title: endless, description: endless }));
    expect(place.textContent?.length).toBeLessThan(2000);
    draw(makeLink(`https://${KLIPY_GIF_HOSTNAME}/ii/a/b.gif?ww=480&hh=270`, { description: endless }));
    expect(place.querySelector("img")?.alt.length).toBeLessThan(6000);
    draw(makeLink("javascript:alert(1)"));
    expect(place.querySelector("a")?.getAttribute("href")).toBe("");
  });
});

describe("quotes", () => {
  test("open their post, but not when their warning is opened", async () => {
    drawQuote(makeQuote({ hasMutedWord: true }, { viewer: { muted: true } }));
    await userEvent.click(page.getByRole("button", { name: "Muted Account" }));
    expect(go).not.toHaveBeenCalled();
    await userEvent.click(page.getByText("Quoted words"));
    expect(go).toHaveBeenCalledExactlyOnceWith("/profile/q.example/post/1");
    expect(onPostClick).not.toHaveBeenCalled();
  });

  test("name the weightiest reason why they are covered", () => {
    const muted = { viewer: { muted: true } };
    const cases: [object, object, string | undefined][] = [
      [{}, {}, undefined],
      [{ hasMutedWord: true }, {}, "Hidden by muted word"],
      [{ hasMutedWord: true, isHidden: true }, {}, "Post hidden by you"],
      [{ contentLabel: makeLabel("Rude") }, muted, "Rude"],
      [{ contentLabel: makeLabel("Rude", "did:plc:q") }, muted, "Rude (Account)"],
      [{ contentLabel: { ...makeLabel("Rude"), visibility: "ignore" } }, {}, undefined],
    ];
    // One after the other in the same place, as a redraw would.
    for (const [members, author, label] of cases) {
      drawQuote(makeQuote(members, author));
      expect(getText(".disclosure-label")).toBe(label);
    }
  });

  test("hold a further quote only when it says something", () => {
    const inner = makeQuote({ value: { text: "Inner words" }, uri: "at://did:plc:q/app.bsky.feed.post/2" });
    const shows = (record: unknown) => {
      drawQuote(makeQuote({ embeds: [quoteOf(record)] }));
      return place.querySelectorAll(".quoted-post").length > 1;
    };
    expect(shows(inner)).toBe(true);
    expect(shows(makeQuote({ value: { text: "" } }))).toBe(false);
    expect(shows(makeQuote({}, { viewer: { muted: true } }))).toBe(false);
    expect(shows({ $type: "app.bsky.embed.record#viewBlocked" })).toBe(false);
    const withMedia = {
      $type: "app.bsky.embed.recordWithMedia#view",
      media: makeImages({}, {}),
      record: { record: inner },
    };
    drawQuote(makeQuote({ embeds: [withMedia] }));
    expect(place.querySelectorAll(".post-images img")).toHaveLength(2);
    expect(place.querySelectorAll(".quoted-post")).toHaveLength(1);
  });

  test("in short show small pictures only", () => {
    const countPictures = (embed: EmbedView) => {
      drawQuote(makeQuote({ embeds: [embed] }), { condensed: true });
      return place.querySelectorAll(".condensed-media img").length;
    };
    expect(countPictures(makeImages({}, {}, {}, { alt: "\u0915a".repeat(30_000) }))).toBe(4);
    expect([...place.querySelectorAll("img")].at(-1)?.alt.length).toBeLessThan(6000);
    expect(
      countPictures({ $type: "app.bsky.embed.video#view", thumbnail: PIXEL } as unknown as EmbedView),
    ).toBe(1);
    expect(countPictures(makeGallery(undefined, undefined))).toBe(0);
    expect(countPictures(makeLink("https://news.example"))).toBe(0);
  });

  test("say why there is nothing to read", () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    const hiddenFromVisitors = makeQuote({}, { labels: [{ val: "!no-unauthenticated", src: "did:plc:q" }] });
    drawQuote(hiddenFromVisitors, { isAuthenticated: false });
    expect(getText(".tombstone")).toBe("Blocked");
    drawQuote(hiddenFromVisitors);
    expect(place.textContent).toContain("Quoted words");
    const texts: Record<string, string> = {
      "app.bsky.embed.record#viewBlocked": "Blocked",
      "app.bsky.embed.record#viewDetached": "Removed by author",
      "app.bsky.embed.record#viewNotFound": "Deleted",
      "app.bsky.feed.defs#notFoundPost": "Deleted",
    };
    for (const [$type, text] of Object.entries(texts)) {
      drawQuote({ $type } as EmbeddedRecord);
      expect(getText(".tombstone")).toBe(text);
    }
    expect(warn).not.toHaveBeenCalled();
    drawQuote({ $type: "app.bsky.labeler.defs#labelerView" } as EmbeddedRecord);
    expect(place.children).toHaveLength(0);
    expect(warn).toHaveBeenCalledWith("Record embed type not supported: app.bsky.labeler.defs#labelerView");
  });
});

test("cards of lists and starter packs lead out by an address that exists", () => {
  const creator = makeAccount("c", { handle: "handle.invalid" });
  draw(
    quoteOf({
      $type: "app.bsky.graph.defs#starterPackViewBasic",
      uri: "at://did:plc:c/app.bsky.graph.starterpack/s",
      record: { name: "Harbours" },
      creator,
    }),
  );
  const pack = place.querySelector("a");
  expect(pack && new URL(pack.href).pathname).toBe("/starter-pack/did:plc:c/s");
  expect(pack?.querySelector("img")?.src).toBe(`${OG_CARD_SERVICE_URL}/start/did:plc:c/s`);
  const pilots = {
    $type: "app.bsky.graph.defs#listView",
    uri: "at://did:plc:c/app.bsky.graph.list/l",
    name: "Pilots",
  };
  draw(quoteOf(pilots));
  expect([place.querySelector("a")?.pathname, getText("a")]).toEqual([
    "/profile/did:plc:c/lists/l",
    "Pilots List",
  ]);
  draw(quoteOf({ ...pilots, creator: makeAccount("c") }));
  const list = place.querySelector("a");
  expect(list && new URL(list.href).pathname).toBe("/profile/c.example/lists/l");
  expect(getText("a")).toBe("Pilots List by @c.example");
  // The client's own handling of links, above the post, must not take them; a middle click it would see.
  expect(list?.dataset.external).toBe("true");
  list?.addEventListener("click", (event) => event.preventDefault(), { capture: true });
  list?.click();
  expect(onPostClick).not.toHaveBeenCalled();
});

describe("an invitation to a group chat", () => {
  const owner = makeAccount("o", { displayName: "Olga" });
  const makePreview = (members: object = {}) =>
    ({
      $type: "chat.bsky.group.defs#joinLinkPreviewView",
      code: "abc",
      name: "Harbour talk",
      memberCount: 3,
      memberLimit: 50,
      joinRule: "anyone",
      requireApproval: false,
      owner,
      ...members,
    }) as unknown as JoinLinkPreview;
  const drawInvitation = (joinLinkPreview: JoinLinkPreview | null, currentConvoId: string | null = null) =>
    draw({ $type: "chat.bsky.embed.joinLink#view", joinLinkPreview }, { currentConvoId });

  test("offers what the reader's relation to the group allows", async () => {
    const onAction = vi.fn();
    place.addEventListener("chat-join-link:click", (event) => onAction((event as CustomEvent).detail));
    const convo = { id: "1", members: [owner, makeAccount("m")] };
    const followedByOwner = { ...owner, viewer: { followedBy: "at://f" } };
    const viewer = { requestedAt: "2026-01-01T00:00:00.000Z" };
    const cases: [object, string, string][] = [
      [{ convo: { ...convo, id: "here" } }, "Copy link", "copy"],
      [{ convo, memberCount: 50 }, "Open chat", "open"],
      [{ memberCount: 50, viewer }, "This chat is full", ""],
      [{ joinRule: "followedByOwner" }, "Only people the chat owner follows can join", ""],
      [{ joinRule: "followedByOwner", owner: followedByOwner }, "Join", "join"],
      [{ requireApproval: true, viewer }, "Requested", "requested"],
      [{ requireApproval: true }, "Request to join", "request"],
    ];
    for (const [members, label, actionType] of cases) {
      onAction.mockReset();
      const preview = makePreview(members);
      drawInvitation(preview, "here");
      const button = page.getByRole("button", { name: label, exact: true });
      await userEvent.click(button, { force: true });
      expect(onAction.mock.calls, label).toEqual(actionType ? [[{ actionType, preview }]] : []);
    }
    expect(onPostClick).not.toHaveBeenCalled();
  });

  test("leads to its owner without a page load, and says when it has ended", async () => {
    drawInvitation(makePreview());
    expect(place.textContent).toContain("Group chat · 3/50 members");
    await userEvent.click(page.getByRole("link", { name: "Olga" }));
    expect(go).toHaveBeenCalledExactlyOnceWith("/profile/o.example");
    expect(onPostClick).not.toHaveBeenCalled();
    for (const ended of [null, { $type: "chat.bsky.group.defs#disabledJoinLinkPreviewView" }]) {
      drawInvitation(ended as JoinLinkPreview | null);
      expect(getText(".chat-join-link")).toBe("Chat invite link no longer available");
    }
  });
});
