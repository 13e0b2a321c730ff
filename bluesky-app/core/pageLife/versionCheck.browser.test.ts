import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withTabLock } from "../utils.ts";
import { checkDeployedVersion } from "./versionCheck.ts";

const KEY = "version-check-last-reload";
const reload = vi.fn<() => void>();
let deployed: () => Response;

beforeEach(() => {
  sessionStorage.clear();
  reload.mockClear();
  deployed = () => Response.json({ version: "1.0.1" });
  vi.stubGlobal("env", { version: "1.0.0" });
  vi.stubGlobal("fetch", async () => deployed());
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

const check = () => checkDeployedVersion(reload);

test("another deployed version reloads once a minute at most", async () => {
  const now = vi.spyOn(Date, "now").mockReturnValue(1_000_000);
  await check();
  expect(reload).toHaveBeenCalledTimes(1);
  now.mockReturnValue(1_059_999);
  await check();
  expect(reload).toHaveBeenCalledTimes(1);
  expect(console.warn).toHaveBeenCalledWith(
    "Deployed version 1.0.1 differs from running version 1.0.0, but a reload was already attempted recently - skipping",
  );
  now.mockReturnValue(1_060_000);
  await check();
  expect(reload).toHaveBeenCalledTimes(2);
});

test("a guard time that is no number counts as none", async () => {
  sessionStorage.setItem(KEY, "yesterday");
  await check();
  expect(reload).toHaveBeenCalledOnce();
});

test.for([
  ["the running version", () => Response.json({ version: "1.0.0" })],
  ["no version", () => Response.json({})],
  ["an error status", () => Response.json({ version: "2.0.0" }, { status: 500 })],
  ["no JSON", () => new Response("<!doctype html>")],
  ["no answer", () => Response.error()],
] as const)("%s never reloads", async ([, answer]) => {
  deployed = answer;
  await check();
  expect(reload).not.toHaveBeenCalled();
});

test.for([
  ["an open dialog", "<dialog open></dialog>"],
  ["a written text area", "<textarea>a post</textarea>"],
  ["a filled text field", '<input value="a name">'],
  ["a written editable element", "<div contenteditable>a post</div>"],
  ["a place further down", '<div style="height: 300vh"></div>'],
] as const)("%s holds the reload back until the next check", async ([, markup]) => {
  document.body.innerHTML = markup;
  window.scrollTo(0, 500);
  await check();
  expect(reload).not.toHaveBeenCalled();
  document.body.replaceChildren();
  await check();
  expect(reload).toHaveBeenCalledOnce();
});

test("the reload waits until a refresh of the tokens has ended", async () => {
  const refresh = Promise.withResolvers<void>();
  await new Promise<void>((begin) => {
    void withTabLock("test-refresh", () => {
      begin();
      return refresh.promise;
    });
  });
  await check();
  expect(reload).not.toHaveBeenCalled();
  refresh.resolve();
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
});

test("a page that can't store the time does not reload for ever", async () => {
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await check();
  expect(reload).not.toHaveBeenCalled();
});
