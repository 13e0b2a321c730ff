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

const failure = new Error("broken");

test.for([
  ["Error loading app module:", () => Promise.reject(failure)],
  ["Error in main function:", async () => ({ main: () => Promise.reject(failure) })],
] as const)("%s", async ([message, loadApp]) => {
  await startApp(loadApp);
  expect([hasLoaded, hasErrored]).toEqual([false, true]);
  expect(showErrorState).toHaveBeenCalledOnce();
  expect(console.error).toHaveBeenCalledWith(message, failure);
});
