import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { enableErrorLogs } from "./errorLogs.ts";

const writeError = vi.fn<(...values: unknown[]) => void>();

beforeAll(() => {
  console.error = writeError;
  console.warn = () => {};
  enableErrorLogs();
});
beforeEach(() => document.getElementById("error-log")?.replaceChildren());

const entries = () => [...document.querySelectorAll<HTMLElement>("#error-log > div")];
const texts = () => entries().map((entry) => entry.querySelector("span")?.textContent);

test("errors and warnings stand apart, and each can be closed", () => {
  console.error("first", { a: 1 });
  console.warn("second");
  expect(texts()).toEqual(['first {"a":1}', "second"]);
  expect(entries().map(({ dataset }) => dataset.level)).toEqual(["error", "warn"]);
  expect(writeError).toHaveBeenCalledWith("first", { a: 1 });
  entries()[0]?.querySelector("button")?.click();
  expect(texts()).toEqual(["second"]);
});

test("an error shows its message once", () => {
  console.error(new Error("only once"));
  expect(texts()[0]?.split("only once")).toHaveLength(2);
});

test("text from outside stays text, and what can't be written never breaks the caller", () => {
  const circular: { self?: unknown } = {};
  circular.self = circular;
  const hostile = {
    toJSON() {
      throw new Error("no");
    },
    toString() {
      throw new Error("no");
    },
  };
  expect(() => console.error("<img src=x>", circular, 10n, undefined, hostile)).not.toThrow();
  expect(texts()).toEqual(["<img src=x> [object Object] 10 undefined [value without a text]"]);
});

test("only errors of the page's own scripts are shown", () => {
  const origin = window.location.origin;
  for (const filename of ["chrome-extension://abc/x.js", `${origin}/js/app.js`]) {
    window.dispatchEvent(new ErrorEvent("error", { message: "boom", filename, lineno: 7 }));
  }
  // The test runner writes such errors to the console as well.
  expect(texts().filter((text) => text?.startsWith("boom"))).toEqual([`boom at ${origin}/js/app.js:7`]);
});
