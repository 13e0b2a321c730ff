/*
 * Runs the translation modules against stubbed `fetch` and `window` objects on a faked clock, so
 * that retries, time limits and the queue's interval take no real time. Those modules keep the
 * host in use, the remembered answers and the waiting jobs at module level, so the tests import
 * them dynamically after each reset. Where an answer hangs on a timer, a test asks first, then
 * advances the clock, and only then awaits: nothing else moves the faked time.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { settings } from "../../../settings.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetModules();
  settings.MIRELO_PARLON_INSTANCES = "one.example two.example";
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const loadParlon = async () => {
  // The settings belong to the module that is loaded anew.
  (await import("../../../settings.ts")).settings.MIRELO_PARLON_INSTANCES = "one.example two.example";
  return import("./parlonTranslate.ts");
};

describe("the translation proxies", () => {
  it("take turns when one fails, and the one that answers stays", async () => {
    const { parlonTranslate } = await loadParlon();
    const asked = vi.fn((address: string) =>
      address.includes("one.example")
        ? new Response("", { status: 502, statusText: "Bad gateway" })
        : Response.json({ translated_text: "Hallo", detected_language: "en" }),
    );
    vi.stubGlobal("fetch", async (address: string) => asked(address));
    // The 502 from one.example moves the host index to 1, so the retry asks two.example. The same
    // text is then answered from memory, and a new text starts at index 1: three requests in all.
    const first = parlonTranslate("Hello you", "auto", "de");
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await first).toMatchObject({ content: "Hallo", detectedSourceLanguage: "en", provider: "parlon" });
    await parlonTranslate("Hello you", "auto", "de");
    await parlonTranslate("Hello all", "auto", "de");
    expect(asked.mock.calls.map(([address]) => address)).toEqual([
      "https://one.example/api/v1/translate?sl=auto&tl=de&text=Hello%20you",
      "https://two.example/api/v1/translate?sl=auto&tl=de&text=Hello%20you",
      "https://two.example/api/v1/translate?sl=auto&tl=de&text=Hello%20all",
    ]);
  });

  // 窯 becomes nine signs in an address: 800 of them make 7200 and still fit under 8000, while 1000
  // make 9000 and need a POST, although the text itself is shorter than 2000.
  it.each([
    [2000, "a", "GET"],
    [2001, "a", "POST"],
    [800, "窯", "GET"],
    [1000, "窯", "POST"],
  ])("get %i letters like %s by %s", async (length, letter, method) => {
    const { parlonTranslate } = await loadParlon();
    const asked = vi.fn(async (_address: string, _init: RequestInit) =>
      Response.json({ translated_text: "x" }),
    );
    vi.stubGlobal("fetch", asked);
    await parlonTranslate(letter.repeat(length), "auto", "de");
    expect(asked.mock.calls[0]?.[1].method ?? "GET").toBe(method);
  });

  it("fail after four attempts, and can be asked again", async () => {
    const { parlonTranslate } = await loadParlon();
    // The response is a success without `translated_text`, which counts as a failed attempt too.
    // One try and three retries make 4 requests; reaching 8 in the second round shows that the
    // failure was not remembered.
    const asked = vi.fn(async () => Response.json({}));
    vi.stubGlobal("fetch", asked);
    for (const count of [4, 8]) {
      // The expectation is attached before the clock moves, so that the rejection already has a
      // handler when it comes.
      const failed = expect(parlonTranslate("Hello", "auto", "de")).rejects.toThrow();
      await vi.advanceTimersByTimeAsync(60_000);
      await failed;
      expect(asked).toHaveBeenCalledTimes(count);
    }
  });
});

// `create` never settles, so only the limit of 30 seconds in `translateOnDevice` ends the wait and
// lets the proxies answer. With "en" as the source no detector is needed.
it("translates elsewhere when the browser's own translator doesn't get its language", async () => {
  vi.stubGlobal("window", {
    addEventListener() {},
    LanguageDetector: { availability: async () => "unavailable" },
    Translator: { availability: async () => "downloadable", create: () => new Promise(() => {}) },
  });
  vi.stubGlobal("fetch", async () => Response.json({ translated_text: "Hallo" }));
  await loadParlon();
  const { translateNow } = await import("./translate.ts");
  const answer = translateNow("Hello", "en", "de");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await answer).toMatchObject({ content: "Hallo", provider: "parlon" });
});

describe("the queue", () => {
  const load = async () => {
    const { takeTurns } = await import("./translationQueue.ts");
    const work = vi.fn(async (text: string) => text.toUpperCase());
    return { work, ask: takeTurns(work) };
  };

  it("begins one translation in two seconds, and none that nobody waits for", async () => {
    const { work, ask } = await load();
    const owner = new AbortController();
    const answers = ["a", "b", "c", "d"].map((text) =>
      ask(text, "auto", "de", text === "b" || text === "c" ? owner.signal : undefined).catch(
        (error: unknown) => error instanceof Error && error.name,
      ),
    );
    await vi.advanceTimersByTimeAsync(0);
    // Both jobs are given up while they still wait. The turn at two seconds drops "b" and "c" and
    // goes on to "d" at once, so they cost no interval.
    owner.abort();
    expect(work.mock.calls.map(([text]) => text)).toEqual(["a"]);
    await vi.advanceTimersByTimeAsync(2000);
    expect(work.mock.calls.map(([text]) => text)).toEqual(["a", "d"]);
    expect(await Promise.all(answers)).toEqual(["A", "AbortError", "AbortError", "D"]);
  });

  it("translates for a block that went away and came back before its turn", async () => {
    const { work, ask } = await load();
    ask("first", "auto", "de");
    const owner = new AbortController();
    // The first text has taken the turn, so this one waits. Its signal stays in the set of askers
    // until the shared promise settles; the next call joins the same set and promise, and its live
    // signal keeps the job wanted.
    const left = ask("again", "auto", "de", owner.signal).catch(() => "left");
    owner.abort();
    const back = ask("again", "auto", "de", new AbortController().signal);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await Promise.all([left, back])).toEqual(["left", "AGAIN"]);
    expect(await ask("again", "auto", "de")).toBe("AGAIN");
    expect(work).toHaveBeenCalledTimes(2);
  });
});
