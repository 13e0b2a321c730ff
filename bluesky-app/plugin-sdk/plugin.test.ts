/*
 * Runs plugins against a test host to check how they start, how calls are answered in both
 * directions, and how menu and composer listeners hand back their results. Calls from the client
 * name a handler by number, and calls to the client are matched with their answers by
 * `hostCallId`. Both kinds of number count up from 0 within a worker, so the expected ones depend
 * on what was registered or called before.
 */
import { expect, test, vi } from "vitest";
import type { FeedGeneratorView, PostView } from "../core/wire.ts";
import { startWorker } from "./testHost.ts";

test("a plugin knows who is signed in when it loads, and says when it is ready", async () => {
  const user = { did: "did:plc:marta", handle: "marta.test" };
  const { sdk, host } = await startWorker({ methods: { getCurrentUser: () => user } });
  const users: unknown[] = [];
  class Mine extends sdk.Plugin {
    override async onload() {
      users.push(this.app.currentUser);
      // The sidebar item is added after a pause, so `ready` comes last only if the worker waits
      // for the promise of `onload`.
      await null;
      this.addSidebarItem("note", "Notes");
    }
  }
  class Other extends sdk.Plugin {}
  Mine.register();
  // Neither this repetition nor the other class adds a message to those expected below.
  Mine.register();
  Other.register();
  expect(await host.ready).toEqual({ type: "ready" });
  expect(users).toEqual([user]);
  expect(host.messages).toEqual([
    { type: "hostCall", method: "getCurrentUser", hostCallId: 0, args: [] },
    { type: "register", target: "sidebarItem", icon: "note", title: "Notes", handlerId: 1 },
    { type: "ready" },
  ]);
});

// Each row gives the thrown value and the text reported for it. An empty text is replaced, and so
// is an object without a prototype, which can't be turned into a string.
test.each([
  ["a text", "no key", "no key"],
  ["an error", new Error("no key"), "no key"],
  ["an error without a message", new TypeError(), "TypeError"],
  ["a record with a message", { message: 12 }, "12"],
  ["the empty text", "", "Unknown error"],
  ["nothing", undefined, "undefined"],
  ["what has no text", Object.create(null), "Unknown error"],
])("a plugin whose `onload` throws %s has not started", async (_name, failure, error) => {
  const { sdk, host } = await startWorker();
  class Mine extends sdk.Plugin {
    override onload() {
      throw failure;
    }
  }
  Mine.register();
  expect(await host.ready).toEqual({ type: "ready", error });
});

test("a constructor that fails is an error of the worker", async () => {
  const { sdk, host } = await startWorker();
  class Mine extends sdk.Plugin {
    constructor() {
      super();
      throw new Error("no key");
    }
  }
  // The error goes straight to the caller of `register`. A second attempt doesn't throw, and no
  // message is sent, not even `ready`.
  expect(() => Mine.register()).toThrow("no key");
  Mine.register();
  await host.flush();
  expect(host.messages).toEqual([]);
});

test("calls end in any order, and each failure is an answer", async () => {
  const { sdk, host } = await startWorker();
  const plugin = new sdk.Plugin();
  // Replaced with the promise's `resolve` once handler 0 runs, so the test decides when the first
  // call ends.
  let finishFirst = (_answer: string) => {};
  const answers = [
    () => new Promise((resolve) => (finishFirst = resolve)),
    () => "second",
    () => {
      throw new Error();
    },
    () => () => "a function",
  ];
  // Handlers get the numbers 0 to 3 in the order of the list.
  for (const answer of answers) plugin.addSidebarItem(null, "", answer);
  const first = host.call(0);
  // Answered while call 0 is still pending.
  expect(await host.call(1)).toMatchObject({ value: "second" });
  finishFirst("first");
  expect(await first).toMatchObject({ value: "first" });
  expect(await host.call(2)).toMatchObject({ error: "Error" });
  // A function can't be cloned into a message, so the failure to send it becomes the answer.
  expect(await host.call(3)).toMatchObject({ error: expect.stringContaining("could not be cloned") });
  expect(await host.call(42)).toMatchObject({ error: "unknown handler 42" });
});

test("the client's answers settle the call that they name, once", async () => {
  const { sdk, host } = await startWorker({
    methods: {
      // Never answers by itself, so the test can send the results for this call by hand.
      getPost: () => new Promise(() => {}),
      getRecord: () => {
        throw new Error("No such record");
      },
    },
  });
  const { data } = new sdk.App();
  const post = data.getPost("at://post");
  await expect(data.getRecord("did:plc:a", "a.b.c", "self")).rejects.toThrow("No such record");
  // No call has the number 7, so this answer is ignored.
  host.send({ type: "hostResult", hostCallId: 7, value: "nobody asked" });
  // Call 0 is `getPost`. An empty error text still counts as success, so the promise resolves to
  // null.
  host.send({ type: "hostResult", hostCallId: 0, value: null, error: "" });
  // The call is settled already, so this error must not change it or surface elsewhere.
  host.send({ type: "hostResult", hostCallId: 0, error: "answered already" });
  expect(await post).toBeNull();
  await host.flush();
});

test("what can't be sent fails at once", async () => {
  const { sdk } = await startWorker();
  // The failure reaches the plugin as a rejected promise.
  await expect(new sdk.Plugin().saveData({ callback: () => {} })).rejects.toThrow("could not be cloned");
});

const post = { uri: "at://did:plc:a/app.bsky.feed.post/1" } as PostView;

test("all listeners fill one menu, and one that fails keeps what it has added", async () => {
  // Keeps the expected error out of the test output and lets the test check it.
  const reportError = vi.spyOn(console, "error").mockImplementation(() => {});
  const { sdk, host } = await startWorker();
  const { app } = new sdk.Plugin();
  const picked: unknown[] = [];
  app.on("post-context-menu", async (menu, shown, origin) => {
    // The item is added after a pause, so it appears only if the menu waits for asynchronous
    // listeners.
    await null;
    menu.addItem((item) =>
      item.setTitle(`${shown.uri} ${origin?.feedContext}`).onClick((target) => picked.push(target)),
    );
    throw new Error("late");
  });
  app.on("post-context-menu", (menu) => {
    menu.addItem((item) => item.setTitle("Second").setIcon(new sdk.VirtualEl("svg")));
  });
  await host.flush();
  const registrations = host.list("register");
  // Two listeners for one event share a single registration, and so a single handler.
  expect(registrations).toEqual([
    { type: "register", target: "eventListener", event: "post-context-menu", handlerId: 0 },
  ]);

  const origin = { feedGenerator: null as FeedGeneratorView | null, feedContext: "c", feedProxyUrl: null };
  const { value } = (await host.call(0, post, origin)) as unknown as { value: { handlerId: number }[] };
  // Handler 0 is the listener's, so the items get 1 and 2. The first stays although its listener
  // threw afterwards, and the second has a handler although it set no callback.
  expect(value).toEqual([
    { title: `${post.uri} c`, icon: null, handlerId: 1 },
    { title: "Second", icon: expect.objectContaining({ tag: "svg" }), handlerId: 2 },
  ]);
  expect(reportError).toHaveBeenCalledWith('"post-context-menu" listener threw:', expect.any(Error));
  // Choosing an item passes the post to its callback.
  await host.call(1, post);
  expect(picked).toEqual([post]);
});

test("the composer's text is changed step by step", async () => {
  const { sdk, host } = await startWorker();
  new sdk.App().on("post-composer-open", (composer, { kind }) => {
    composer.setText(kind).appendText("!").prependText("¡").setCursor(1);
  });
  const start = { kind: "reply", replyTo: post, replyRoot: post, quotedPost: null };
  // Steps are kept in the order of the calls: applied to any text they give "¡reply!". The cursor
  // is reported beside them, and 1 is the place right after "¡".
  const ops = [
    { op: "set", text: "reply" },
    { op: "append", text: "!" },
    { op: "prepend", text: "¡" },
  ];
  expect(await host.call(0, start)).toMatchObject({ value: { ops, cursor: 1 } });
});
