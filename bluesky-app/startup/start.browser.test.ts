import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startApp } from "./start.ts";

beforeEach(() => {
  globalThis.hasLoaded = false;
  globalThis.hasErrored = false;
  globalThis.showErrorState = vi.fn<() => void>();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test("a client that starts is loaded", async () => {
  await startApp(async () => ({ main: async () => {} }));
  expect([hasLoaded, hasErrored]).toEqual([true, false]);
});

test.for<[path: string, atOnce: number]>([
  ["/", 0],
  ["/notifications", 1],
])(
  "starting at %s, the modules of other screens are asked for when there is time",
  async ([path, atOnce]) => {
    const address = location.href;
    history.replaceState(null, "", path);
    vi.useFakeTimers();
    document.head.insertAdjacentHTML(
      "beforeend",
      '<template id="later-modules"><link class="later"></template>',
    );
    const asked = vi.spyOn(window, "fetch").mockImplementation(async () => new Response());
    const countLinks = () => document.head.querySelectorAll(":scope > .later").length;
    const start = startApp(async () => ({ main: async () => {} }));
    expect(asked).toHaveBeenCalledTimes(atOnce);
    await start;
    await vi.advanceTimersByTimeAsync(6000);
    expect(countLinks()).toBe(1);
    vi.useRealTimers();
    history.replaceState(null, "", address);
    for (const element of document.head.querySelectorAll("#later-modules, .later")) element.remove();
  },
);

test.for([
  [
    "breaks off in the middle of a file",
    async () => new Response(new ReadableStream({ start: (body) => body.error(new TypeError("gone")) })),
  ],
  ["falls silent for ever", () => new Promise<Response>(() => {})],
] as const)("a line that %s bars no module from the page", async ([, loseFile]) => {
  const address = location.href;
  history.replaceState(null, "", "/notifications");
  vi.useFakeTimers();
  document.head.insertAdjacentHTML(
    "beforeend",
    '<template id="later-modules"><link class="later"></template>',
  );
  const asked = vi.spyOn(window, "fetch").mockImplementationOnce(loseFile);
  asked.mockImplementation(async () => new Response("export {};"));
  const countLinks = () => document.head.querySelectorAll(":scope > .later").length;
  await startApp(async () => ({ main: async () => {} }));
  await vi.advanceTimersByTimeAsync(1000);
  expect(countLinks()).toBe(0);
  await vi.advanceTimersByTimeAsync(200_000);
  expect(countLinks()).toBe(1);
  vi.useRealTimers();
  history.replaceState(null, "", address);
  for (const element of document.head.querySelectorAll("#later-modules, .later")) element.remove();
});

const failure = new Error("broken");

test.for([
  ["Error loading app module:", () => Promise.reject(failure)],
  ["Error in main function:", async () => ({ main: () => Promise.reject(failure) })],
] as const)("%s", async ([message, loadApp]) => {
  // Or the page of this test would be loaded anew.
  const ask = vi.spyOn(window, "fetch").mockRejectedValue(failure);
  await startApp(loadApp);
  expect([hasLoaded, hasErrored]).toEqual([false, true]);
  expect(showErrorState).toHaveBeenCalledOnce();
  expect(console.error).toHaveBeenCalledWith(message, failure);
  // It can be one of the client's scripts that got lost, which only a new page asks for again.
  expect(ask).toHaveBeenCalledWith("/version.json", expect.anything());
});
