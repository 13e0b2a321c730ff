/**
 * Posts in their rarer states, for the checker and for eyes: the test leaves them as a page of their own,
 * test-results/gallery.html, which any browser shows at any width.
 */
import axe from "axe-core";
import { html, render } from "lit-html";
import { beforeEach, expect, test } from "vitest";
import { commands, page } from "vitest/browser";
import "../styles/base.css";
import "../styles/buttons.css";
import "../styles/bottom-sheet.css";
import "../styles/menus-modals.css";
import "../styles/layout.css";
import "../styles/feed.css";
import "../styles/post.css";
import type { LabelDecision, LabelerView, PostView } from "../core/wire.ts";
import { makePost } from "../dataLayer/requests/fixture.ts";
import { largePostTemplate } from "./posts/largePost.ts";
import { type SmallPostOptions, smallPostTemplate } from "./posts/postCard.ts";
import { postSkeletonTemplate } from "./posts/postFeed.ts";
import { frames, makeAccount, makePluginService } from "./testKit.ts";

const LONG = "Bartholomew Featherstonehaugh-Cholmondeley of the Very Old Harbour";
const drawing = (width: number, height: number, colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${colour}"/></svg>`,
  )}`;
const pictures = (...sizes: [number, number][]) =>
  ({
    $type: "app.bsky.embed.images#view",
    images: sizes.map(([width, height], index) => {
      const address = drawing(width, height, ["#7d9bc1", "#c19b7d", "#7dc19b", "#9b7dc1"][index] ?? "");
      return { thumb: address, fullsize: address, alt: "A field", aspectRatio: { width, height } };
    }),
  }) as unknown as NonNullable<PostView["embed"]>;
const labeler = { creator: makeAccount("watch"), uri: "at://did:plc:watch/l/self" } as unknown as LabelerView;
const label = (name: string): LabelDecision => ({
  visibility: "warn",
  label: { src: labeler.creator.did, uri: "at://x", val: name, cts: "" },
  labelDefinition: { identifier: name, blurs: "content", severity: "alert", locales: [] },
  labeler,
});
const quote = (members: object) =>
  ({
    $type: "app.bsky.embed.record#view",
    record: { uri: "at://q", ...members },
  }) as unknown as PostView["embed"];

function write(text: string, members: Partial<PostView> = {}, options: Partial<SmallPostOptions> = {}) {
  const author = { ...makeAccount("ann", { avatar: drawing(42, 42, "#7dc19b") }), ...members.author };
  const post = makePost(`a/${text.length}`, { ...members, author });
  const surroundings = {
    isAuthenticated: true,
    currentUser: makeAccount("me"),
    pluginService: makePluginService(),
  };
  return smallPostTemplate({
    ...surroundings,
    post: { ...post, record: { ...post.record, text } },
    ...options,
  });
}
const longNamed = makeAccount("long", { displayName: LONG, handle: `${"very-".repeat(9)}long.example` });
const robot = {
  ...longNamed,
  verification: { verifiedStatus: "valid", trustedVerifierStatus: "none", verifications: [] },
  labels: [{ src: "did:plc:x", uri: "did:plc:long", val: "bot", cts: "" }],
} as unknown as PostView["author"];
const arabic = makeAccount("reem", { displayName: "ريم الحسن" });
const gallery = () => html`<main style="max-width: 600px; margin: auto">
  ${write("Long names leave the time in its place.", { author: robot }, { repostAuthor: longNamed, isPinned: true })}
  ${write("A reply to somebody with a long name", {}, { showReplyToLabel: true, replyToAuthor: longNamed })}
  ${write("درجٌ في جبل عمّان لا يظهر على أي خريطة.", { author: arabic }, { replyContext: "root" })}
  ${write("🐈🎉", {}, { replyContext: "parent" })}
  ${write(`A word without an end: ${"o".repeat(120)}`, {}, { replyContext: "reply" })}
  ${write("Badges", { badgeLabels: ["Bird watcher", LONG, "Boat"].map(label) })}
  ${write("Covered", { contentLabel: label("Spoiler") })} ${write("Muted", { viewer: { hasMutedWord: true } })}
  ${write("One tall picture", { embed: pictures([300, 900]) })}
  ${write("Two", { embed: pictures([900, 300], [300, 900]) })}
  ${write("Labelled media", { embed: pictures([300, 300]), mediaLabel: label("Graphic Media") })}
  ${write("A blocked quote", { embed: quote({ $type: "app.bsky.embed.record#viewBlocked", blocked: true }) })}
  ${write("A lost quote", { embed: quote({ $type: "app.bsky.embed.record#viewNotFound", notFound: true }) })}
  ${smallPostTemplate({ post: { $type: "app.bsky.feed.defs#blockedPost", uri: "at://b", blocked: true } as never })}
  ${postSkeletonTemplate()}
  ${largePostTemplate({
    post: {
      ...makePost("a/9", { repostCount: 1500, quoteCount: 1, likeCount: 1_999_999, bookmarkCount: 3 }),
      author: robot,
      contentLabel: label("Spoiler"),
    },
    isAuthenticated: true,
    currentUser: makeAccount("me"),
    pluginService: makePluginService(),
    replyContext: "reply",
  })}
</main>`;

beforeEach(() => document.body.replaceChildren());

test.each([
  [390, "light"],
  [390, "dark"],
  [820, "light"],
] as const)("posts in every state at %i px, %s", async (width, scheme) => {
  await page.viewport(width, 900);
  document.documentElement.style.colorScheme = scheme;
  render(gallery(), document.body.appendChild(document.createElement("div")));
  await frames(3);
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(width);
  const styles = [...document.querySelectorAll("style")].map(({ outerHTML }) => outerHTML).join("");
  const viewport = '<meta name="viewport" content="width=device-width">';
  await commands.writeFile(
    "test-results/gallery.html",
    `<!doctype html><meta charset="utf-8">${viewport}${styles}${document.body.innerHTML}`,
  );
  const { violations } = await axe.run(document.body, {
    runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa", "wcag22aa"],
    rules: { "label-content-name-mismatch": { enabled: false } },
  });
  const serious = violations.filter(({ impact }) => impact === "serious" || impact === "critical");
  expect(serious.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`))).toEqual([]);
});
