import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { RichTextToken } from "../../core/richText/richTextHelpers.ts";
import { Signal } from "../../core/signals.ts";
import type { RichTextPlugins } from "../drawing/collaborators.ts";
import { frames, makePluginService } from "../testKit.ts";
import { PluginRichText } from "./plugin-rich-text.ts";

const LINK = "app.bsky.richtext.facet#link" as const;
const facets = [
  { index: { byteStart: 3, byteEnd: 7 }, features: [{ $type: LINK, uri: "https://a.example" }] },
];
const context = { surface: "smallPost", uri: "at://post", did: null };

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/** A post's text with plugins whose answers the test gives, one after another. */
function setUp(members: Partial<RichTextPlugins> = {}) {
  const answers: PromiseWithResolvers<RichTextToken[] | null>[] = [];
  const $version = new Signal.State(0);
  const element = new PluginRichText();
  element.pluginService = makePluginService({
    $richTextTransformsVersion: $version,
    getClaimedFacetTypes: () => new Set([LINK]),
    transformRichTextTokens: () => {
      const answer = Promise.withResolvers<RichTextToken[] | null>();
      answers.push(answer);
      return answer.promise;
    },
    ...members,
  });
  Object.assign(element, { text: "Hi link", facets, transformContext: context });
  document.body.append(element);
  const isLinkHidden = () => element.querySelector("a") === null;
  const settle = async (index: number, tokens: RichTextToken[] | null) => {
    answers[index]?.resolve(tokens);
    await frames();
  };
  return { element, answers, $version, isLinkHidden, settle };
}

test("text shows at once; a link that a plugin is about to replace does after half a second", async () => {
  const { element, isLinkHidden, settle } = setUp();
  expect([element.textContent, isLinkHidden()]).toEqual(["Hi link", true]);
  vi.advanceTimersByTime(499);
  expect(isLinkHidden()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isLinkHidden()).toBe(false);
  await settle(0, [{ type: "text", value: "late, but welcome" }]);
  expect(element.textContent).toBe("late, but welcome");
});

test("only the answer for the newest text is drawn", async () => {
  const { element, settle, isLinkHidden } = setUp();
  element.text = "New link";
  await frames();
  await settle(0, [{ type: "text", value: "old" }]);
  expect(element.textContent).toBe("New link");
  await settle(1, null);
  expect([element.textContent, isLinkHidden()]).toEqual(["New link", false]);
});

test("a plugin that comes or goes draws the text again", async () => {
  const { element, answers, $version, settle } = setUp();
  await settle(0, [{ type: "text", value: "changed" }]);
  $version.set(1);
  await frames();
  expect(answers).toHaveLength(2);
  await settle(1, null);
  expect(element.textContent).toBe("Hi link");
});

test("an element that has left the page does nothing until it is back", async () => {
  const { element, answers, $version, settle } = setUp();
  element.remove();
  $version.set(1);
  await settle(0, [{ type: "text", value: "changed" }]);
  vi.advanceTimersByTime(500);
  expect([element.textContent, answers.length]).toEqual(["Hi link", 1]);
  document.body.append(element);
  await settle(1, [{ type: "text", value: "changed" }]);
  expect(element.textContent).toBe("changed");
});

test("plugins are not asked about a text without a place, nor can their failure hide anything", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const { element, answers, isLinkHidden } = setUp();
  answers[0]?.reject(new Error("no"));
  await frames();
  vi.advanceTimersByTime(500);
  expect([log.mock.calls.length, isLinkHidden()]).toEqual([1, false]);
  element.transformContext = null;
  await frames();
  expect([answers.length, isLinkHidden()]).toEqual([1, false]);
});
