/*
 * Puts a mock in place of the matcher, to count its calls and to make it throw.
 */
import { expect, it, vi } from "vitest";
import { stubStorage } from "../storage/testStorage.ts";

const match = vi.hoisted(() => vi.fn());
vi.mock("@formatjs/intl-localematcher", () => ({ match }));

it("finds a match once a tab, and gives the usual one when the platform fails", async () => {
  stubStorage();
  match.mockReturnValue("pt");
  const open = async () => {
    // A fresh module has lost its memoized results, so the second call can spare the matcher only
    // through the stubbed session storage.
    vi.resetModules();
    return (await import("./localeMatch.ts")).localeMatch;
  };
  expect((await open())(["pt-BR"], ["pt", "en"], "en")).toBe("pt");
  expect((await open())(["pt-BR"], ["pt", "en"], "en")).toBe("pt");
  expect(match).toHaveBeenCalledTimes(1);
  match.mockImplementation(() => {
    throw new RangeError("Incorrect locale");
  });
  const localeMatch = await open();
  expect(localeMatch(["x_y"], ["pt"], "en")).toBe("en");
  expect(localeMatch(["x_y"], ["pt"])).toBe(false);
});
