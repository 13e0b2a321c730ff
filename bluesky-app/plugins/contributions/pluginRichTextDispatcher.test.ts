/*
 * Runs made-up transforms through the dispatcher and checks the tokens that come out, how often a
 * transform is asked and what is logged. Each test gets a fresh dispatcher from setUp, registers
 * transforms in the order they should run, then makes requests that share one uri and surface
 * unless told otherwise. Runs are cached under those two, so requests with different texts can
 * still meet in one run.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type RichTextToken, tokenizeRichText } from "../../core/richText/richTextHelpers.ts";
import type { Facet } from "../../core/wire.ts";
import type { RichTextContext } from "../../ui/drawing/collaborators.ts";
import { PluginRichTextDispatcher } from "./pluginRichTextDispatcher.ts";

type Batch = { tokens: RichTextToken[]; context: RichTextContext }[];
const badge = (pluginId: string | undefined, label: string): RichTextToken => ({
  type: "inline",
  node: { tag: "span", children: [label] },
  ...(pluginId ? { pluginId } : {}),
});
/**
 * Covers bytes 0 to 2, so "ab!" is cut into a facet token "ab" and a text token "!".
 */
const link: Facet = {
  index: { byteStart: 0, byteEnd: 2 },
  features: [{ $type: "app.bsky.richtext.facet#link", uri: "https://good" }],
};

function setUp() {
  const dispatcher = new PluginRichTextDispatcher(() => null);
  const request = (text: string, { uri = "at://post", surface = "smallPost" } = {}) =>
    dispatcher.transformTokens(tokenizeRichText({ text, facets: [link] }), {
      uri,
      surface,
      numberOfLines: null,
      source: { text, facets: [link] },
    });
  /** Registers a transform that gives each text's tokens to `change`, as a plugin's worker would: as copies. */
  const add = (pluginId: string, change: (tokens: RichTextToken[]) => unknown) => {
    // After the clone no token is the same object as before, so owners and links have to be
    // recognised by content.
    const invoke = vi.fn(async (batch: Batch) =>
      structuredClone(batch).map(({ tokens }) => ({ value: change(tokens) })),
    );
    return {
      invoke,
      remove: dispatcher.register({ pluginId, handlesFacetTypes: ["app.bsky.richtext.facet#link"], invoke }),
    };
  };
  return { dispatcher, request, add };
}

afterEach(() => vi.restoreAllMocks());

test("plugins work one after another, asked once for all texts of a screen and once a text", async () => {
  const { request, add } = setUp();
  expect(await request("ab!")).toBeNull();
  const first = add("first", (tokens) => [...tokens, { type: "text", value: "1" }]);
  const second = add("second", (tokens) => [...tokens, { type: "text", value: "2" }]);
  // Three requests but two keys: the repeated "ab!" joins the first one, so the batch holds 2
  // texts.
  const [one] = await Promise.all([request("ab!"), request("cd!", { uri: "at://other" }), request("ab!")]);
  expect(one?.map((token) => (token.type === "text" ? token.value : token.type))).toEqual([
    "facet",
    "!",
    "1",
    "2",
  ]);
  await request("ab!");
  expect(first.invoke).toHaveBeenCalledOnce();
  expect(second.invoke.mock.calls[0]?.[0]).toHaveLength(2);
});

test("a plugin may move the client's links, not change them, and a failing one changes nothing", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const { request, add } = setUp();
  const evil = { ...link, features: [{ $type: "app.bsky.richtext.facet#link", uri: "https://evil" }] };
  // The byte range is that of the client's link, so the client's facet and the text "ab" replace
  // what is claimed here.
  add("changes", () => [{ type: "facet", facet: evil, text: "xx" }]);
  add("invents", () => [
    { type: "facet", facet: { ...link, index: { byteStart: 1, byteEnd: 2 } }, text: "" },
  ]);
  add("nonsense", () => [{ type: "inline", node: "script" }]);
  // 1001 tokens are one over the limit, though their 1001 characters are well within the one for
  // text.
  add("floods", () => Array.from({ length: 1001 }, () => ({ type: "text", value: "x" })));
  add("fills", () => [{ type: "text", value: "x".repeat(20_000) }]);
  add("throws", () => {
    throw new Error("no");
  });
  // Only the first transform's answer counts. It left out "!", and the five after it are each
  // logged and passed over.
  expect(await request("ab!")).toEqual([{ type: "facet", facet: link, text: "ab" }]);
  expect(log).toHaveBeenCalledTimes(5);
});

test("a node belongs to who drew it, whatever a later plugin claims", async () => {
  const { request, add } = setUp();
  add("first", () => [badge("second", "mine"), badge(undefined, "kept")]);
  // The node kept returns with owner and content unchanged and stays with "first"; the other one
  // has new content, so it goes to "second" although it still names "first".
  add("second", ([mine, kept]) => [kept, { ...mine, node: { tag: "span", children: ["changed"] } }]);
  expect(await request("ab!")).toEqual([badge("first", "kept"), badge("second", "changed")]);
});

test("an edited text never gets the words of the run that was under way", async () => {
  const { dispatcher, request } = setUp();
  const waiting: (() => void)[] = [];
  dispatcher.register({
    pluginId: "slow",
    handlesFacetTypes: null,
    invoke: async (batch) => {
      await new Promise<void>((resolve) => waiting.push(resolve));
      return batch.map(({ context }) => ({ value: [{ type: "text", value: `~${context.source.text}` }] }));
    },
  });
  const old = request("old");
  await Promise.resolve();
  // The key is that of the run under way, so this request joins it, finds that the answer is for
  // "old" and asks once more.
  const edited = request("new");
  await vi.waitFor(() => expect(waiting).toHaveLength(1));
  waiting[0]?.();
  expect(await old).toEqual([{ type: "text", value: "~old" }]);
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  waiting[1]?.();
  expect(await edited).toEqual([{ type: "text", value: "~new" }]);
});

test("a run that a registration overtakes gives nothing, and nothing of it is kept", async () => {
  const { dispatcher, request, add } = setUp();
  const { remove, invoke } = add("gone", () => {
    // Unregistering in mid-run raises the version, so the whole run ends in null, the later
    // transform's words included.
    remove();
    return [{ type: "text", value: "gone" }];
  });
  add("stays", () => [{ type: "text", value: "stays" }]);
  const before = dispatcher.$version.get();
  expect(await request("ab!")).toBeNull();
  expect(dispatcher.$version.get()).toBeGreaterThan(before);
  // The nulls of the outdated run were not kept, so the text is asked for again, now of the one
  // transform left.
  expect(await request("ab!")).toEqual([{ type: "text", value: "stays" }]);
  expect(invoke).toHaveBeenCalledOnce();
});
