import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PluginHandler, type RunningPlugin } from "../pluginHandler.ts";
import type { ComposerStart } from "../protocol.ts";
import { PluginEvents } from "./pluginEvents.ts";

type Answer = (...args: unknown[]) => unknown;

/** Plugins by id, each with what its listener answers. */
function setUp(answers: Record<string, Answer>) {
  const running = new Set<RunningPlugin>();
  const handlers = Object.entries(answers).map(([pluginId, answer]) => {
    const call = vi.fn(async (_id: number, ...args: unknown[]) => answer(...args));
    const plugin = { pluginId, whenReady: Promise.resolve(), call };
    running.add(plugin);
    return [pluginId, new PluginHandler(plugin, 1)] as const;
  });
  const events = new PluginEvents({
    listeners: new Map(
      ["post-context-menu", "post-composer-open"].map((event) => [event, new Map(handlers)] as const),
    ),
    getRenderer: () => null,
    isRunning: (plugin) => running.has(plugin),
  });
  const callOf = (pluginId: string) => {
    const plugin = [...running].find((candidate) => candidate.pluginId === pluginId);
    return vi.mocked(plugin?.call ?? vi.fn());
  };
  return { events, running, callOf };
}
const hang = () => new Promise(() => {});
const start: ComposerStart = { kind: "post", replyTo: null, replyRoot: null, quotedPost: null };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a menu gets every plugin's items in their order, whatever the others answer", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const { events, callOf } = setUp({
    first: () => [{ title: "A", handlerId: 7 }, { title: { evil: true } }],
    none: () => null,
    throws: () => {
      throw new Error("no");
    },
    nonsense: () => [null, { title: "C" }],
    text: () => "items",
    last: () => [{ title: "B" }],
  });
  const post = { uri: "at://1" };
  const items = await events.getMenuItems("post-context-menu", post, { feedContext: null });
  expect(items.map(({ pluginId, title }) => [pluginId, title])).toEqual([
    ["first", "A"],
    ["first", "[object Object]"],
    ["nonsense", "C"],
    ["last", "B"],
  ]);
  expect(log).toHaveBeenCalledTimes(2);
  await items[0]?.invoke();
  expect(callOf("first")).toHaveBeenLastCalledWith(7, post);
});

test("an item of a plugin that was started again or switched off does nothing", async () => {
  const { events, running, callOf } = setUp({ p: () => [{ title: "Block", handlerId: 0 }] });
  const [item] = await events.getMenuItems("post-context-menu", {});
  const call = callOf("p");
  running.clear();
  await item?.invoke();
  expect(call).toHaveBeenCalledOnce();
});

test("a plugin that never answers costs one wait, and comes back once it has answered", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  let answer: (items: unknown[]) => void = () => {};
  const slow = vi.fn((): unknown => new Promise((resolve) => (answer = resolve)));
  const { events } = setUp({ slow, fast: () => [{ title: "Fast" }] });
  const open = async () =>
    (await events.getMenuItems("post-context-menu", {})).map(({ title }) => title).join();
  const first = open();
  await vi.runAllTimersAsync();
  expect(await first).toBe("Fast");
  expect(await open()).toBe("Fast");
  expect(slow).toHaveBeenCalledOnce();
  answer([]);
  await vi.runAllTimersAsync();
  slow.mockReturnValue([{ title: "Slow" }]);
  expect(await open()).toBe("Slow,Fast");
});

test.each([
  {
    answers: [{ ops: [{ op: "set", text: "x" }] }, { ops: [{ op: "append", text: "y" }], cursor: 1 }],
    result: { text: "xy", cursor: 1 },
  },
  {
    answers: [
      {
        ops: [
          { op: "append", text: "b" },
          { op: "prepend", text: "a" },
        ],
      },
    ],
    result: { text: "ab", cursor: null },
  },
  { answers: [{ cursor: 3 }], result: { text: "", cursor: 3 } },
  { answers: [null, {}, { ops: null }, { ops: [{ op: "cut", text: "x" }, null] }], result: null },
  {
    answers: [{ ops: "x" }, 5, { ops: [{ op: "set", text: { a: 1 } }] }],
    result: { text: "[object Object]", cursor: null },
  },
])("the composer starts with $result", async ({ answers, result }) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { events } = setUp(Object.fromEntries(answers.map((answer, index) => [`p${index}`, () => answer])));
  expect(await events.getComposerText(start)).toEqual(result);
});

test("a hanging plugin does not keep the others' text from the composer", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { events } = setUp({ hang, p: () => ({ ops: [{ op: "set", text: "Hi" }] }) });
  const text = events.getComposerText(start);
  await vi.runAllTimersAsync();
  expect(await text).toEqual({ text: "Hi", cursor: null });
});
