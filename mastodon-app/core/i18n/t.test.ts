/*
 * Checks how texts are looked up, filled and isolated by direction, with small catalogs loaded
 * into the shared runtime. Since that runtime outlives a test, English is activated again after
 * each.
 */
import { afterEach, expect, it, vi } from "vitest";
import { findMessage } from "../../locales/catalogs.ts";
import { catalogRuntime } from "./catalogRuntime.ts";
import { msg, t } from "./t.ts";

afterEach(() => catalogRuntime.activate("en"));

it("writes English without any catalog, with numbers in the language's own format", () => {
  // The same number appears in two ways: # inside the plural is formatted, so 1234 gives "1,234",
  // while a plain {count} stays "1234".
  const votes = "{count, plural, =0 {No votes} one {# vote} other {# votes}}, {count} counted";
  expect(t("Reply scheduled")).toBe("Reply scheduled");
  expect(t(votes, { count: 0 })).toBe("No votes, 0 counted");
  expect(t(votes, { count: 1 })).toBe("1 vote, 1 counted");
  expect(t(votes, { count: 1234 })).toBe("1,234 votes, 1234 counted");
  expect(t("Unfollowed #{hashtag}", { hashtag: "art" })).toBe("Unfollowed #art");
  expect(t("{0}h {1}", [3, null])).toBe("3h ");
});

it("chooses by a word, and shows nothing for one that no case knows", () => {
  const order = "{order, select, asc {up} desc {down}}!";
  expect(["asc", "desc", "x"].map((word) => t(order, { order: word }))).toEqual(["up!", "down!", "!"]);
});

// Values that look like tags, escapes, placeholders, replacement patterns or ICU quoting must come
// out unchanged, since they are filled in and not parsed.
it.each(["<0>", "</b>", "\\x3c0>", "{0}", "$&", "#", "' or ''", "\uE0000\uE001"])(
  "leaves %j as somebody has typed it",
  (query) => {
    expect(t("Nothing found for {query}", { query })).toBe(`Nothing found for ${query}`);
  },
);

it("looks a marked text up when it is shown, in the language of that moment", () => {
  const label = msg("Following", "following.title");
  expect(t(label)).toBe("Following");
  catalogRuntime.loadAndActivate({
    locale: "de-DE",
    messages: { "following.title": ["Folge ich"], y6sq5j: ["Folgt"] },
  });
  expect(t(label)).toBe("Folge ich");
  // The unmarked text goes by its own id, so the two translations of one English word stay apart.
  expect(t("Following")).toBe("Folgt");
});

it("leaves names, handles and tags their own direction among words that run from right to left", () => {
  const locale = "fa-IR";
  catalogRuntime.loadAndActivate({
    locale,
    messages: { [findMessage("{0} follows @{1} for #{2}").id]: [["0"], " → @", ["1"], ": #", ["2"], "."] },
  });
  const say = (...values: string[]) => t("{0} follows @{1} for #{2}", values);
  // The @ and # signs move inside the isolates, next to the word they belong to.
  expect(say("Greta H.", "ann", "tea")).toBe("\u2068Greta H.\u2069 → \u2068@ann\u2069: \u2068#tea\u2069.");
  expect(say("Ann", "ann@a.example", "چای")).toBe("Ann → \u2068@ann@a.example\u2069: \u2068#چای\u2069.");
});

it("shows English where a catalog lacks the text", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  catalogRuntime.loadAndActivate({ locale: "ja-JP", messages: {} });
  // Japanese has no plural category "one", so 1 takes the "other" case even though the text shown
  // is English.
  expect(t("{count, plural, one {# vote} other {# votes}}", { count: 1 })).toBe("1 votes");
});
