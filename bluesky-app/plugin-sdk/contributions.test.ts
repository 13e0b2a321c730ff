/*
 * Checks how slots, pages and text transforms answer the client, and what they announce when
 * registered. Each test starts its own worker, registers callbacks through the SDK and calls them
 * through the host by handler number. These numbers count up from 0 in the order of registration,
 * so moving a registration changes which callback a call reaches.
 */
import { expect, test } from "vitest";
import type { Drawing } from "./contributions.ts";
import { startWorker } from "./testHost.ts";

/**
 * The tree that an empty `VirtualEl("span")` is serialized to.
 */
const span = { type: "element", tag: "span", attrs: {}, events: {}, children: [] };

test("one place of a slot that fails leaves the others their content", async () => {
  const { sdk, host } = await startWorker();
  // The keys serve as the `did` of each context, so one callback can give a different kind of
  // answer for each place.
  const answers: Record<string, () => unknown> = {
    element: () => new sdk.VirtualEl("span"),
    nothing: () => undefined,
    error: () => {
      throw new Error("no note");
    },
    text: () => "note",
    record: () => ({}),
    node: () => new sdk.VirtualText("note"),
  };
  // The 5 is no valid cache key; the registration expected below contains "did" alone.
  new sdk.Plugin().registerSlot("author-badges", async ({ did }) => answers[did!]?.() as Drawing, {
    cacheKey: ["did", 5 as never],
  });
  const contexts = Object.keys(answers).map((did) => ({ did }));
  const wrong = (kind: string) => ({
    error: `Slot "author-badges" must return a VirtualEl or null, got ${kind}`,
  });
  // Answers stand in the order of the contexts, and those after the thrown error still arrive.
  expect(await host.call(0, contexts)).toMatchObject({
    value: [
      { value: span },
      { value: null },
      { error: "no note" },
      wrong("string"),
      wrong("Object"),
      wrong("VirtualText"),
    ],
  });
  expect(host.list("register")).toEqual([
    { type: "register", target: "slot", name: "author-badges", handlerId: 0, cacheKey: ["did"], batch: true },
  ]);
});

test("pages may take their time, but answer an element or nothing", async () => {
  const { sdk, host } = await startWorker();
  const plugin = new sdk.Plugin();
  plugin.registerPage({ id: "notes", title: "Notes", display: async () => new sdk.VirtualEl("span") });
  // With no `display` at all, the page answers null.
  plugin.registerPage({ id: "empty" });
  plugin.registerPage({ id: "text", display: () => "note" as never });
  expect(await host.call(0)).toMatchObject({ value: span });
  expect(await host.call(1)).toMatchObject({ value: null });
  expect(await host.call(2)).toMatchObject({
    error: 'Page "text" must return a VirtualEl or null, got string',
  });
});

test("new elements in a text are sent as trees, all else as it came", async () => {
  const { sdk, host } = await startWorker();
  // The second token has a plain object as its node, not a `VirtualEl`, so it must come through
  // unchanged.
  const given = [
    { type: "text", value: "Hello" },
    { type: "inline", node: { tag: "b" }, pluginId: "other" },
  ];
  const plugin = new sdk.Plugin();
  plugin.registerRichTextTransform((tokens, { uri }) => {
    if (uri === "broken") throw new Error("broken");
    return [...tokens, { type: "inline", node: new sdk.VirtualEl("span") }];
  });
  // This transform returns a string where a list is due; the string is passed on as a value, not
  // reported as an error.
  plugin.registerRichTextTransform(() => "no list" as never, { handlesFacetTypes: ["a.b#c"] });
  const batch = [
    { tokens: given, context: { uri: "broken" } },
    { tokens: given, context: {} },
  ];
  // The first request fails alone; the second gets the given tokens back, with the new element as
  // a tree.
  expect(await host.call(0, batch)).toMatchObject({
    value: [{ error: "broken" }, { value: [...given, { type: "inline", node: span }] }],
  });
  expect(await host.call(1, batch)).toMatchObject({ value: [{ value: "no list" }, { value: "no list" }] });
  expect(host.list("register")).toMatchObject([{ handlesFacetTypes: [] }, { handlesFacetTypes: ["a.b#c"] }]);
});
