/*
 * Takes PluginBridge, and in two tests a bare PluginInstance, through starts, failures,
 * cancellations and floods. setUp builds a bridge on mocked file and style services, whose plugins
 * run their wrapped source in a TestWorker instead of the sandbox. Those workers land in the
 * shared `workers` list, which is emptied after each test, so an empty list proves that a test has
 * started none. Promises that never settle play the slow file, the hung plugin or the call without
 * an answer. Where calls follow each other without an await, that order is what the test is about.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { bundleSdk, TestWorker } from "../../plugin-sdk/testWorker.ts";
import type { PluginManifest } from "../catalogue/sourceProvider.ts";
import type { MessageToWorker } from "../protocol.ts";
import { PluginBridge } from "./pluginBridge.ts";
import { PluginInstance } from "./pluginInstance.ts";

const sdk = await bundleSdk();
const workers: TestWorker[] = [];

/** A plugin's file, with the class that the body describes. */
const plugin = (body: string) => `const { Plugin, Notice } = require("@tavrel/tavrel-plugin");
module.exports.default = class extends Plugin { ${body} } // the end`;

const makeManifest = (members: Partial<PluginManifest> = {}): PluginManifest => ({
  id: "p",
  name: "P",
  version: "1.0.0",
  ...members,
});

/**
 * Left alone, the defaults make a load that succeeds: an empty plugin, no fonts, and null for
 * styles, so nothing gets mounted. A test then spoils or holds up just the part it is about.
 */
function setUp(source = plugin(""), manifest = makeManifest()) {
  const files = {
    getManifest: vi.fn(async () => manifest),
    getSource: vi.fn(async () => source),
    getStyles: vi.fn(async (): Promise<string | null> => null),
    getFont: vi.fn(async () => new Blob()),
  };
  const styles = { mount: vi.fn(), mountFonts: vi.fn(), unmount: vi.fn() };
  // Same path as in the app except for the last argument, which swaps the sandboxed worker for one
  // that the test can reach and stop.
  const bridge = new PluginBridge(files, styles, (id, theManifest, theSource, handlers) =>
    PluginInstance.loadFromSource(id, theManifest, theSource, handlers, (workerSource) => {
      const worker = new TestWorker(workerSource);
      workers.push(worker);
      return worker;
    }),
  );
  bridge.addHostMethod("getCurrentUser", () => null);
  return { bridge, files, styles, load: () => bridge.loadPlugin("p", "1.0.0", "ann/p") };
}

/**
 * Makes a new Response for each call, since a body can be read only once.
 */
const fetchSdk = vi.fn(async () => new Response(sdk));
beforeEach(() => {
  vi.stubGlobal("location", { hostname: "tavrel.example" });
  vi.stubGlobal("env", { pluginSdkFileName: "sdk.js" });
  vi.stubGlobal("fetch", fetchSdk);
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => {
  // `splice(0)` empties the list while handing over its workers; otherwise the next test would
  // find them in its own checks.
  for (const worker of workers.splice(0)) worker.terminate();
  vi.restoreAllMocks();
});

test("a plugin starts once, is called, calls back and goes with all that it has added", async () => {
  const { bridge, files, styles, load } = setUp(
    plugin(`onload() {
      this.addSidebarItem(null, "Hello", async () => (await this.loadData()) + 1);
      this.addFeedFilter();
    }`),
  );
  const undo = [
    vi.fn(() => {
      // The first undo throws on purpose: unload has to catch that and still run the second, hence
      // the [1, 1] further down.
      throw new Error("undo");
    }),
    vi.fn(),
  ];
  let handlerId = Number.NaN;
  bridge.addRegistrationTarget("sidebarItem", (_plugin, message) => {
    handlerId = Number(message.handlerId);
    return undo[0] ?? null;
  });
  bridge.addRegistrationTarget("feedFilter", () => undo[1] ?? null);
  bridge.addHostMethod("loadData", () => 41);

  // Both calls come before either load has ended, so the second finds the first one's PluginLoad
  // and shares its result. That is why the source is fetched once.
  const [instance, same] = await Promise.all([load(), load()]);
  expect(instance).toBeDefined();
  expect(same).toBe(instance);
  expect(files.getSource).toHaveBeenCalledTimes(1);
  // Now the plugin runs, and a further load resolves to nothing instead of handing out the
  // instance again.
  expect(await load()).toBeUndefined();
  expect(bridge.$loadStatuses.get("p")).toEqual({ loading: false, error: null });
  // A full round trip: the call goes to the worker, whose handler asks the host for loadData, gets
  // 41, adds 1 and sends 42 back as the result.
  expect(await instance?.call(handlerId)).toBe(42);

  await bridge.unloadPlugin("p");
  expect(undo.map((step) => step.mock.calls.length)).toEqual([1, 1]);
  expect(styles.unmount).toHaveBeenCalledWith("p");
  expect(bridge.getInstance("p")).toBeNull();
});

/**
 * Typed as a promise of `never`, which lets it stand in for every one of the file getters.
 */
const missing = async (): Promise<never> => {
  throw new Error("not there");
};

// Each row has the words the user should read and the one change to a working setup that leads to
// them.
test.each<[expected: string, change: (setup: ReturnType<typeof setUp>) => unknown]>([
  ["Could not fetch plugin manifest", ({ files }) => files.getManifest.mockImplementation(missing)],
  ["Could not fetch plugin source", ({ files }) => files.getSource.mockImplementation(missing)],
  ["Failed to load plugin styles", ({ files }) => files.getStyles.mockImplementation(missing)],
  [
    "Plugin styles failed validation",
    ({ files, styles }) => {
      // With null the bridge would skip `mount`; any text gets it there, and then `mount` throws.
      files.getStyles.mockResolvedValue("");
      styles.mount.mockImplementation(() => {
        throw new Error("disallowed url() in background");
      });
    },
  ],
  ["Failed to load plugin fonts", ({ files }) => files.getFont.mockImplementation(missing)],
  // An error without a message is a failure too.
  [
    "Plugin failed during initialization",
    ({ files }) => files.getSource.mockResolvedValue(plugin("onload() { throw new Error(); }")),
  ],
])('a load that fails with "%s" leaves nothing behind and can be repeated', async (expected, change) => {
  // The manifest names a font because getFont is asked only then; without one the fonts row would
  // load without a failure.
  const setup = setUp(undefined, makeManifest({ fonts: [{ family: "F", file: "f.woff2" }] }));
  const { bridge, files, styles, load } = setup;
  // Kept before the change spoils getSource, so that the second attempt can be given the working
  // source.
  const source = await files.getSource();
  change(setup);
  await expect(load()).rejects.toThrow(expected);
  expect(bridge.$loadStatuses.get("p")).toEqual({ loading: false, error: new Error(expected) });
  // Holds for the rows that fail before anything is mounted too: the bridge unmounts after any
  // failed load.
  expect(styles.unmount).toHaveBeenCalledWith("p");

  // Only these three need mending. The new manifest has no fonts and the styles are null, so a
  // getFont or `mount` that still throws isn't called.
  files.getManifest.mockResolvedValue(makeManifest());
  files.getSource.mockResolvedValue(source);
  files.getStyles.mockResolvedValue(null);
  expect(await load()).toBeDefined();
  expect(bridge.$loadStatuses.get("p")).toEqual({ loading: false, error: null });
});

test("a plugin that never gets ready is taken out after two seconds, registrations included", async () => {
  // Only the timers behind the wait are faked; promises and the other clocks run on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { bridge, load } = setUp(plugin("onload() { this.addFeedFilter(); return new Promise(() => {}); }"));
  const undo = vi.fn();
  // Resolves once the registration has come through, so the time moved on below counts for a
  // plugin that has started and has something to undo.
  const registered = new Promise<void>((resolve) =>
    bridge.addRegistrationTarget("feedFilter", () => {
      resolve();
      return undo;
    }),
  );
  // The expectation is attached before the clock moves, so the rejection finds a listener when it
  // comes.
  const result = expect(load()).rejects.toThrow("Plugin failed during initialization");
  await registered;
  // The limit of 2000 ms is waited for in ten steps of 200 ms, each timer set after the one before
  // has fired. The async variant lets promises run in between, so the later steps get set at all.
  // At 1999 ms the tenth is still open; one more millisecond ends it.
  await vi.advanceTimersByTimeAsync(1999);
  expect(undo).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await result;
  expect(undo).toHaveBeenCalled();
  vi.useRealTimers();
});

test.each([
  ["and never listens is noticed", false],
  ["and answers between is left alone", true],
])("a plugin that sends on and on to a slow page %s", async (_how, answers) => {
  // Each message moves this clock by 10 ms, so about 500 fall into any five seconds, far below the
  // limit of 5000. Only the check for a missing answer can raise the alarm here.
  let nowMs = 0;
  vi.spyOn(performance, "now").mockImplementation(() => nowMs);
  // `say` and `postMessage` use `worker` before its declaration, which works because neither runs
  // until the instance exists.
  const say = (data: unknown) => worker.dispatchEvent(new MessageEvent("message", { data }));
  const postMessage = ({ type, ...call }: MessageToWorker) => {
    // The answer comes back while the question is still being posted. The instance notes a call as
    // waiting before it posts it, so even this early a result finds its call.
    if (answers && type === "call" && "callId" in call) say({ type: "result", callId: call.callId });
  };
  const worker = Object.assign(new EventTarget(), { postMessage, terminate: () => {} });
  const onFlood = vi.fn();
  new PluginInstance("p", makeManifest(), worker, { onRegister: () => null, onHostCall: () => {}, onFlood });
  // Message 2001 makes the instance ask its question and count from zero again; message 4002 is
  // the 2001st since then and, with the question still open, counts as a flood. 4500 goes safely
  // past that.
  for (let count = 0; count < 4500; count++) {
    nowMs += 10;
    say({ type: "hostCall" });
    // Gives the settled question a turn to mark itself closed before the next message arrives.
    await Promise.resolve();
  }
  expect(onFlood.mock.calls.length > 0).toBe(!answers);
});

test("a plugin that got ready while the page was held up has not come too late", async () => {
  const worker = Object.assign(new EventTarget(), { postMessage: () => {}, terminate: () => {} });
  const handlers = { onRegister: () => null, onHostCall: () => {}, onFlood: () => {} };
  const instance = new PluginInstance("p", makeManifest(), worker, handlers);
  const result = instance.waitForReady(200);
  // The limit of 200 ms is split into steps of 20 ms. Blocking the thread for 300 ms uses up just
  // the first of them, so "ready", sent 10 ms later, falls into one of the nine that remain. A
  // single timer of 200 ms would have run out first.
  const heldUntilMs = performance.now() + 300;
  while (performance.now() < heldUntilMs);
  // What it said meanwhile is heard after the timers that have run out.
  setTimeout(() => worker.dispatchEvent(new MessageEvent("message", { data: { type: "ready" } })), 10);
  expect(await result).toBe(instance);
});

test("whoever waits for a plugin is told when it is unloaded", async () => {
  const { bridge, load } = setUp(plugin("onload() { this.addFeedFilter(() => new Promise(() => {})); }"));
  let handlerId = Number.NaN;
  bridge.addRegistrationTarget("feedFilter", (_plugin, message) => {
    handlerId = Number(message.handlerId);
    return null;
  });
  const instance = await load();
  // The handler's promise never settles, so only the unload can end this call.
  const waiting = expect(instance?.call(handlerId)).rejects.toThrow("Plugin was unloaded");
  await bridge.unloadPlugin("p");
  await waiting;
  // After the unload a call is refused at once, without a message to the worker.
  await expect(instance?.call(handlerId)).rejects.toThrow("Plugin was unloaded");
});

test("a plugin that is switched off while it loads never starts", async () => {
  const { bridge, files, load } = setUp();
  // This source never arrives, so the load can end only by being called off.
  files.getSource.mockReturnValueOnce(new Promise(() => {}));
  const first = load();
  await bridge.unloadPlugin("p");
  expect(await first).toBeUndefined();
  expect(bridge.$loadStatuses.get("p")).toEqual({ loading: false, error: null });
  expect(workers).toEqual([]);

  // Switched on again before the end of the load that was called off.
  files.getSource.mockReturnValueOnce(new Promise(() => {}));
  void load();
  // `unloadPlugin` cancels before its first await, so the load asked for on the next line sees a
  // cancelled one, queues behind it and starts afresh.
  const unloaded = bridge.unloadPlugin("p");
  const again = load();
  await unloaded;
  expect(await again).toBe(bridge.getInstance("p"));
});

test("a plugin that is switched off twice while it loads stays off", async () => {
  const { bridge, files, load } = setUp();
  files.getSource.mockReturnValueOnce(new Promise(() => {}));
  // All four calls are made without a wait. The second load is on record while it still waits for
  // the first to end, which is how the second unload can find and cancel it.
  const loads = [load()];
  const ends = [bridge.unloadPlugin("p")];
  loads.push(load());
  ends.push(bridge.unloadPlugin("p"));
  expect(await Promise.all(loads)).toEqual([undefined, undefined]);
  await Promise.all(ends);
  expect(workers).toEqual([]);
  expect(bridge.$loadStatuses.get("p")).toEqual({ loading: false, error: null });
});

test("a plugin that is switched off while the SDK is on its way starts no worker", async () => {
  // Modules evaluated anew share no state with the ones used above, so an SDK fetched in an
  // earlier test can't serve here.
  vi.resetModules();
  const { PluginBridge: FreshBridge } = await import("./pluginBridge.ts");
  const { files, styles } = setUp();
  const startInstance = vi.fn();
  const bridge = new FreshBridge(files, styles, startInstance);
  // With this fetch pending for good, the load stands at its wait for the SDK, the last one before
  // a worker is started.
  fetchSdk.mockReturnValueOnce(new Promise(() => {}));
  const loading = bridge.loadPlugin("p", "1.0.0", "ann/p");
  await vi.waitFor(() => expect(fetchSdk).toHaveBeenCalled());
  await bridge.unloadPlugin("p");
  expect(await loading).toBeUndefined();
  expect(startInstance).not.toHaveBeenCalled();
});

test("an update that comes while the old version loads ends with the new one", async () => {
  const { bridge, files, load } = setUp();
  files.getManifest.mockReturnValueOnce(new Promise(() => {}));
  void load();
  // The reload to 1.1.0 is cancelled by the next one while it still waits for the first load to
  // end. It never asks for a file and resolves to nothing.
  const reloads = ["1.1.0", "1.2.0"].map((version) => bridge.reloadPlugin("p", version, "ann/p"));
  const [older, newer] = await Promise.all(reloads);
  expect(older).toBeUndefined();
  expect(newer).toBe(bridge.getInstance("p"));
  expect(files.getManifest).toHaveBeenLastCalledWith("p", "1.2.0", "ann/p");
});

test("a plugin that is switched off while it is started again stays off", async () => {
  const { bridge, load } = setUp();
  await load();
  // The old instance has ended by the time this returns, and the new load is on record; the unload
  // below therefore has a load to cancel, not a plugin to end.
  const reload = bridge.reloadPlugin("p", "1.0.0", "ann/p");
  await bridge.unloadPlugin("p");
  expect(await reload).toBeUndefined();
  expect(bridge.isLoaded("p")).toBe(false);
});

test("every host call is answered, whatever happens to it", async () => {
  const { bridge, load } = setUp(
    plugin(`async onload() {
      const { app } = this;
      const calls = [() => this.loadData(), () => this.saveData(1), () => this.loadLocalData(), () => this.openPage("x")];
      const answers = await Promise.all(calls.map((call) => call().then((value) => [value], (error) => error.message)));
      this.registerPage({ id: JSON.stringify(answers) });
    }`),
  );
  // The plugin sends its answers as the id of a page registration, which brings them here as JSON
  // before `load` resolves.
  let answers: unknown;
  bridge.addRegistrationTarget("page", (_plugin, message) => {
    answers = JSON.parse(String(message.id));
    return null;
  });
  bridge.addHostMethod("loadData", async () => "data");
  bridge.addHostMethod("saveData", () => {
    throw new Error("");
  });
  bridge.addHostMethod("loadLocalData", () => () => "a function can't be sent");
  await load();
  // In the order of the calls: an array holds a value that arrived, a bare string the message of
  // an error. No handler was added for openPage, which makes the last one an error too.
  expect(answers).toEqual([
    ["data"],
    "Error",
    expect.stringContaining("could not be cloned"),
    'unknown host method "openPage"',
  ]);
});

test("a plugin that sends without end is stopped, and the user is told", async () => {
  const { bridge, load } = setUp();
  const instance = await load();
  // The loop leaves the worker's answer no turn to be heard, so the question asked by message 2001
  // stays open and message 4002 at the latest stops the plugin. What follows is dropped, as the
  // instance is unloaded.
  for (let count = 0; count < 5000; count++) {
    instance?.worker.dispatchEvent(new MessageEvent("message", { data: { type: "hostCall", method: "x" } }));
  }
  expect(bridge.isLoaded("p")).toBe(false);
  expect(bridge.$loadStatuses.get("p").error).toEqual(
    new Error("Plugin was stopped because it slowed down the app"),
  );
});
