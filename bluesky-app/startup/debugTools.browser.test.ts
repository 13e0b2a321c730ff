import { afterEach, expect, test, vi } from "vitest";
import type { BuildEnvironment } from "../core/env.ts";
import { effect, Signal } from "../core/signals.ts";
import { startDebugTools } from "./debugTools.ts";

const address = location.href;
const released = { environment: "production", playwright: false, version: "1.2.3", gitCommit: "0a1b2c3d" };
const overlay = () => document.querySelector(".dev-version-overlay")?.textContent;

afterEach(() => {
  history.replaceState(null, "", address);
  vi.unstubAllGlobals();
});

/** What the console hears when a named effect runs again. */
async function countTriggerLogs(): Promise<number> {
  const debug = vi.spyOn(console, "debug").mockImplementation(() => {});
  const $count = new Signal.State(0);
  const dispose = effect(() => $count.get(), { debugName: "counter" });
  $count.set(1);
  await new Promise(requestAnimationFrame);
  dispose();
  const { length } = debug.mock.calls;
  debug.mockRestore();
  return length;
}

test("a released page is debugged only when its address asks for it", async () => {
  vi.stubGlobal("env", released as BuildEnvironment);
  history.replaceState(null, "", "?enable-debug");
  startDebugTools();
  expect(overlay()).toBe("v1.2.3 - 0a1b2c3d");
  expect(await countTriggerLogs()).toBe(1);

  document.querySelector(".dev-version-overlay")?.remove();
  history.replaceState(null, "", "?");
  startDebugTools();
  expect(overlay()).toBeUndefined();
  expect(await countTriggerLogs()).toBe(0);
});
