import "../../styles/base.css";
import "../../styles/bottom-sheet.css";
import "../../styles/post-composer.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { GifObject } from "../../core/wire.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { GifPickerDialog, SEARCH_DEBOUNCE_MS, splitIntoColumns } from "./gif-picker-dialog.ts";

const makeGif = (id: string, dims = [100, 100]): GifObject => ({
  id,
  title: id,
  media_formats: { tinygif: { url: `https://media.tenor.com/${id}.gif`, dims } },
});
const button = (name: string | RegExp) => page.getByRole("button", { name });

let picker: GifPickerDialog;
function setUp(answer: (query: string) => Promise<{ results: GifObject[]; next: string }>) {
  const ask = vi.fn(answer);
  const dataLayer = makeDataLayer({ searchGifs: ask, getFeaturedGifs: () => ask("") });
  picker = Object.assign(new GifPickerDialog(), { dataLayer });
  document.body.append(picker);
  picker.open();
  return { ask, dataLayer, queries: () => ask.mock.calls.map(([query]) => query) };
}
const search = (text: string) => {
  const field = picker.querySelector("input") as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new InputEvent("input"));
};

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  picker.remove();
});

test("one search for what was typed quickly; an emptied field brings the subject back at once", async () => {
  const { queries } = setUp(async (query) => ({ results: query === "cat" ? [] : [makeGif("a")], next: "" }));
  await expect.element(button('Select GIF "a"')).toBeVisible();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  for (const text of ["c", "ca", " cat "]) search(text);
  await vi.advanceTimersByTimeAsync(SEARCH_DEBOUNCE_MS - 1);
  expect(queries()).toEqual([""]);
  await vi.advanceTimersByTimeAsync(1);
  vi.useRealTimers();
  await expect.element(page.getByText('No GIFs found for "cat".')).toBeVisible();
  await expect.element(button("Love GIFs")).not.toBeInTheDocument();
  search("");
  expect(queries()).toEqual(["", "cat", ""]);
  await userEvent.click(button("Sad GIFs"));
  await userEvent.click(button("Sad GIFs"));
  expect(queries()).toEqual(["", "cat", "", "cry"]);
});

test("a failed search can be tried again, and a GIF is delivered although it can't be remembered", async () => {
  const { ask, dataLayer } = setUp(() => Promise.reject(new TypeError("Failed to fetch")));
  await expect.element(page.getByText("Couldn't load GIFs")).toBeVisible();
  ask.mockResolvedValue({ results: [makeGif("a")], next: "" });
  await userEvent.click(button("Retry"));
  vi.spyOn(dataLayer.preferencesProvider, "changePreferences").mockRejectedValue(new Error("No preferences"));
  const chosen = new Promise((resolve) => {
    picker.addEventListener("gif-selected", (event) =>
      resolve([(event as CustomEvent).detail.gif.id, picker.dialog.open]),
    );
  });
  await userEvent.click(button('Select GIF "a"'));
  expect(await chosen).toEqual(["a", false]);
});

test("GIFs that are shown keep their place when more come", () => {
  const gifs = [makeGif("tall", [1, 3]), makeGif("wide", [3, 1]), makeGif("b"), makeGif("c"), makeGif("d")];
  const ids = (count: number) =>
    splitIntoColumns(gifs.slice(0, count), 2).map((column) => column.map(({ id }) => id));
  expect(ids(3)).toEqual([["tall"], ["wide", "b"]]);
  expect(ids(5)).toEqual([["tall"], ["wide", "b", "c", "d"]]);
});
