import { afterEach, expect, test } from "vitest";
import { replaceRefusedStorage } from "./storageFallback.ts";

const refusing = {
  configurable: true,
  get: () => {
    throw new DOMException("Access is denied", "SecurityError");
  },
};

afterEach(() => void Reflect.deleteProperty(window, "sessionStorage"));

test("a refused store works for as long as the page stands; a working one stays", () => {
  const stored = localStorage;
  Object.defineProperty(window, "sessionStorage", refusing);
  replaceRefusedStorage();
  sessionStorage.setItem("draft", "text");
  expect([sessionStorage.getItem("draft"), sessionStorage.length]).toEqual(["text", 1]);
  expect(localStorage).toBe(stored);
});
