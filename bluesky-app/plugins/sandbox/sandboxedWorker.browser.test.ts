/*
 * Runs sandboxed workers in a real browser and checks what passes through their hidden frame, what
 * a plugin's script is refused, and how failed loads and floods are noticed. Most tests go through
 * `start`, which records what a worker sends and raises in two arrays for the assertions to poll.
 * The workers are kept in a shared list, which the clean-up after each test empties.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { MessageToWorker } from "../protocol.ts";
import { PluginInstance } from "./pluginInstance.ts";
import { SandboxedWorker } from "./sandboxedWorker.ts";

const sandboxUrl = "/bluesky-app/plugin-sandbox.html";
const workers: SandboxedWorker[] = [];

/**
 * The listeners are attached in the same turn as the constructor, before the frame can load, so
 * they miss nothing. The arrays go on filling after the return. The worker's own start signal
 * never shows up in `messages`, since `SandboxedWorker` uses it up to settle `whenLoaded`.
 */
function start(source: string) {
  const worker = new SandboxedWorker(source, { sandboxUrl });
  workers.push(worker);
  const messages: unknown[] = [];
  const errors: unknown[] = [];
  worker.addEventListener("message", (event) => messages.push((event as MessageEvent).data));
  worker.addEventListener("error", (event) => errors.push((event as ErrorEvent).message));
  return { worker, messages, errors };
}

afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test starts with none. Ending
  // a worker twice does no harm: its listener and frame are simply gone already.
  for (const worker of workers.splice(0)) worker.terminate();
  for (const frame of document.querySelectorAll("iframe")) frame.remove();
});

test("messages pass both ways, and errors out, until the worker is ended", async () => {
  const { worker, messages, errors } = start(`
    addEventListener("message", ({ data }) => {
      if (data.type === "event") throw new Error("no events here");
      postMessage(data);
    });
    postMessage("started");`);
  // `postMessage` doesn't queue: sent before the frame's page listens, a message would be lost. So
  // the worker has to speak first.
  await vi.waitFor(() => expect(messages).toEqual(["started"]));
  const call: MessageToWorker = {
    type: "call",
    callId: 0,
    handlerId: 0,
    args: [new Uint8Array([1, 2]).buffer],
  };
  // Without a transfer list the buffer is copied, so `call` stays whole for the comparison below
  // and for the later posts.
  worker.postMessage(call);
  worker.postMessage({ type: "event", event: "e", data: {} });
  await vi.waitFor(() => expect(errors).toEqual(["Uncaught Error: no events here"]));
  // The worker throws on the event before it reaches `postMessage`, so only the call comes back.
  expect(messages).toEqual(["started", call]);
  expect(() => worker.postMessage({ ...call, args: [() => {}] })).toThrow("could not be cloned");

  worker.terminate();
  expect(worker.frame.isConnected).toBe(false);
  // A removed frame has no `contentWindow`, so this does nothing; the test would fail if it threw.
  worker.postMessage(call);
});

// Each gives a value when it gets out.
const ADDRESS = `${location.origin}/bluesky-app/package.json`;
const SCRIPT = `${location.origin}/bluesky-app/plugins/logger.ts`;
/**
 * A failed fetch posts `false`, which `data || undefined` turns into `undefined`, and the test
 * below counts that as refused.
 */
const NESTED = `const nested = new Worker(URL.createObjectURL(new Blob([
  "fetch('${ADDRESS}', { mode: 'no-cors' }).then(() => postMessage(true), () => postMessage(false))"
])));
return new Promise((resolve) => { nested.onmessage = ({ data }) => resolve(data || undefined); });`;

// Each attempt is the body of an async function that must throw, reject or give `undefined` when
// it is held back. `no-cors` matters for the fetches: otherwise a lack of CORS headers could pass
// for the sandbox's refusal.
test.each([
  ["a request", `return (await fetch("${ADDRESS}", { mode: "no-cors" })).type;`],
  [
    "an older kind of request",
    `const x = new XMLHttpRequest(); x.open("GET", "${ADDRESS}", false); x.send(); return 1;`,
  ],
  [
    "a socket",
    `return new Promise((resolve, reject) => {
      const socket = new WebSocket("${location.origin.replace("http", "ws")}");
      socket.onopen = () => resolve(true);
      socket.onerror = reject;
    });`,
  ],
  [
    "a script from outside",
    `importScripts("${location.origin}/node_modules/dompurify/dist/purify.min.js"); return true;`,
  ],
  ["a module from outside", `return Object.keys(await import("${SCRIPT}"));`],
  ["a worker inside the worker", NESTED],
  [
    "the databases",
    `return new Promise((resolve, reject) => {
      const request = indexedDB.open("x");
      request.onsuccess = () => resolve(true);
      request.onerror = reject;
    });`,
  ],
  ["the caches", `await caches.open("x"); return true;`],
  ["the file system", `await navigator.storage.getDirectory(); return true;`],
])("a plugin does not get out by %s", async (_way, attempt) => {
  const { messages } = start(`(async () => { ${attempt} })().then(
    (value) => postMessage(value === undefined ? "refused" : value),
    () => postMessage("refused"),
  );`);
  await vi.waitFor(() => expect(messages).toEqual(["refused"]));
});

test("the sandbox page starts nothing in a frame that has an origin", async () => {
  const frame = document.createElement("iframe");
  frame.src = sandboxUrl;
  const answers: unknown[] = [];
  // The second worker's frame posts to this same window, so only messages from the bare frame may
  // count.
  const listener = ({ source, data }: MessageEvent) => source === frame.contentWindow && answers.push(data);
  window.addEventListener("message", listener);
  document.body.append(frame);
  await new Promise((resolve) => frame.addEventListener("load", resolve));
  frame.contentWindow?.postMessage({ type: "init", workerSource: "postMessage(1)" }, "*");
  // By the time another frame's worker has spoken this one would have too.
  const { messages } = start("postMessage(1)");
  await vi.waitFor(() => expect(messages).toEqual([1]));
  window.removeEventListener("message", listener);
  expect(answers).toEqual([]);
});

test("another page in the frame, such as a gateway's, doesn't count as the sandbox", async () => {
  const lost = new SandboxedWorker("", { sandboxUrl: "/bluesky-app/package.json" });
  workers.push(lost);
  const isLoaded = vi.fn();
  void lost.whenLoaded.then(isLoaded);
  await new Promise((resolve) => lost.frame.addEventListener("load", resolve));
  // One that works has answered by then.
  await start("").worker.whenLoaded;
  expect(isLoaded).not.toHaveBeenCalled();
});

test("a script that can't be parsed ends the wait for its worker: no further try would mend it", async () => {
  const { worker, errors } = start("const = 1;");
  // The error settles `whenLoaded` and is dispatched in the same turn, so `errors` is already
  // filled when this wait ends.
  await worker.whenLoaded;
  expect(errors).toEqual([expect.stringContaining("SyntaxError")]);
});

test("a plugin that sends without end is noticed, and the page goes on drawing meanwhile", async () => {
  const { worker } = start(`for (;;) postMessage({ type: "hostCall", method: "x", args: [] });`);
  let frameCount = 0;
  const countFrame = () => {
    frameCount++;
    if (worker.frame.isConnected) requestAnimationFrame(countFrame);
  };
  // This direct call counts as 1, so a count above 3 takes at least three real animation frames.
  countFrame();
  await new Promise<void>((resolve) => {
    const manifest = { id: "p", name: "P", version: "1.0.0" };
    new PluginInstance("p", manifest, worker, {
      onRegister: () => null,
      onHostCall: () => {},
      // Only this callback settles the promise, so a flood that goes unnoticed makes the test time
      // out.
      onFlood: (plugin) => {
        plugin.unload();
        resolve();
      },
    });
  });
  expect(frameCount).toBeGreaterThan(3);
});
