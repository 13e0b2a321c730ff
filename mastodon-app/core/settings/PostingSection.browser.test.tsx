import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { stubServer } from "../api/testServer.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { getPreferences } from "../storage/preferences.ts";
import { createAccount } from "../storage/testStorage.ts";
import { PostingSection } from "./PostingSection.tsx";

afterEach(() => {
  clearPage();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const VISIBILITY = "posting:default:visibility";

it.each([
  ["keeps the choice", { [VISIBILITY]: "private" }, "private"],
  ["tells of no preferences", null, "private"],
  ["says yes and keeps nothing", { [VISIBILITY]: "public" }, "public"],
])("posts begin as the server has it, which %s", async (_name, preferences, expected) => {
  const alert = vi.spyOn(window, "alert").mockReturnValue();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  localStorage.removeItem("preferences");
  getPreferences.cache.clear();
  stubServer(({ url }) => (url.pathname.endsWith("/preferences") ? preferences : { id: "1" }));
  draw(<PostingSection />);
  const select = find<HTMLSelectElement>("#posting-privacy-field");
  await userEvent.selectOptions(select, "private");
  await expect.poll(() => select.disabled).toBe(false);
  expect([select.value, getPreferences()[VISIBILITY] ?? "public"]).toEqual([expected, expected]);
  expect(alert).toHaveBeenCalledTimes(expected === "public" ? 1 : 0);
});
