/*
 * Checks the GIF search and the GIF collection without a network or a database, by handing each
 * factory a fake in place of what it depends on. The search tests compare the address that is
 * asked for, or feed in an answer and look at what is read from it. The collection writes to atoms
 * that its module shares, so its test counts on nothing else in here having filled them.
 */
import { expect, test, vi } from "vitest";
import type { GifRecord } from "../database/records.ts";
import { createGifCollectionService } from "./gifCollectionService.ts";
import { createKlipyService, type GifSearchOptions } from "./klipyService.ts";

/**
 * A string goes in as it is, so that a test can answer with something that isn't JSON.
 */
const createAnswer = (body: unknown, ok = true) => ({
  ok,
  status: ok ? 200 : 500,
  statusText: "",
  url: "",
  headers: {},
  body: typeof body === "string" ? body : JSON.stringify(body),
});
const rendition = (name: string) => ({ gif: { url: `https://g.example/${name}.gif`, width: 4, height: 3 } });

// The address is compared as text, so the order of the parameters counts. A limit of 5 is raised
// to 8 and 100 is cut to 50, page 1 is left out, and a language alone gets its likeliest country:
// "de" becomes "de_DE".
test.each<[GifSearchOptions, string]>([
  [{}, "per_page=24&rating=pg-13&q=a+b"],
  [{ limit: 5, page: 1, locale: "pt-BR" }, "per_page=8&rating=pg-13&locale=pt_BR&q=a+b"],
  [{ limit: 100, page: 3, locale: "zh_TW" }, "per_page=50&rating=pg-13&page=3&locale=zh_TW&q=a+b"],
  [{ locale: "de" }, "per_page=24&rating=pg-13&locale=de_DE&q=a+b"],
  [{ locale: "ja" }, "per_page=24&rating=pg-13&locale=ja_JP&q=a+b"],
])("%j asks for %s", async (options, query) => {
  const fetchPage = vi.fn(async () => createAnswer({}));
  await createKlipyService({ url: "https://g.example", key: "k/1" }, fetchPage).search(" a b ", options);
  // The slash in the key must come out as %2F, or it would split the path.
  expect(fetchPage).toHaveBeenCalledWith(`https://g.example/k%2F1/gifs/search?${query}`, expect.anything());
});

test("GIFs are read with the smallest rendition there is, and what isn't one is left out", async () => {
  // The first has two sizes and gives "sm"; the second has only "hd", under `files` instead of
  // `file`. The third has no `gif`, the fourth no web address, and the last is no object.
  const data = [
    { id: 1, title: "Goat", file: { hd: rendition("hd"), sm: rendition("sm") } },
    { id: "2", type: "ad", files: { hd: rendition("hd") } },
    { id: 3, file: { sm: { webp: {} } } },
    { id: 4, file: { sm: { gif: { url: "javascript:1" } } } },
    null,
  ];
  const answer = createAnswer({ result: true, data: { data, has_next: true } });
  const service = createKlipyService({ url: "https://g.example", key: "k" }, async () => answer);
  const { items, nextPage } = await service.trending({ page: 2 });
  expect(items.map(({ id, description, url, isAd }) => [id, description, url, isAd])).toEqual([
    ["1", "Goat", "https://g.example/sm.gif", false],
    ["2", "", "https://g.example/hd.gif", true],
  ]);
  // The answer names no `current_page`, so the page asked for counts: 2 + 1.
  expect(nextPage).toBe(3);
});

test.each([createAnswer("<html>"), createAnswer("", true), createAnswer({ result: true })])(
  "an answer that can't be read finds nothing",
  async (answer) => {
    const service = createKlipyService({ url: "https://g.example", key: "k" }, async () => answer);
    expect(await service.trending()).toEqual({ items: [] });
  },
);

test("a search that is refused has not found nothing", async () => {
  const refuse = async () => createAnswer({}, false);
  const service = createKlipyService({ url: "https://g.example", key: "k" }, refuse);
  // Unlike the unreadable answers above, a refusal must reach the caller as an error, not as an
  // empty list.
  await expect(service.search("goat")).rejects.toThrow();
});

test("a GIF used again comes first, and favourites hold although they can't be stored", async () => {
  const records: GifRecord[] = [];
  const refuse = async () => {
    throw new Error("The disk is full");
  };
  const service = createGifCollectionService({
    getAllFavoriteGifs: async () => [],
    getAllRecentGifs: async () => records,
    putFavoriteGif: refuse,
    deleteFavoriteGif: refuse,
    putRecentGif: refuse,
  });
  const createGif = (id: string) => ({ id, slug: id, description: "", url: "", width: 0, height: 0 });
  // After "0" to "50" the list holds "50" down to "1", as the 51st pushed out "0". The second "7"
  // moves to the front instead of standing there twice, so the length stays 50.
  for (const id of [...Array.from({ length: 51 }, (_, index) => String(index)), "7"]) {
    await service.addRecent(createGif(id));
  }
  const ids = service.getRecents().map(({ id }) => id);
  expect([ids.length, ids.slice(0, 2), ids.includes("0")]).toEqual([50, ["7", "50"], false]);
  expect(await service.toggleFavorite(createGif("1"))).toBe(true);
  expect(service.isFavorite("1")).toBe(true);
  expect(await service.toggleFavorite(createGif("1"))).toBe(false);
  expect(service.getFavorites()).toEqual([]);
});
