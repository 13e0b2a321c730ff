import { afterEach, beforeEach, expect, test } from "vitest";
import { addCatalogue, addFormatter, listenLanguage, setLanguage } from "./catalogues.ts";
import { listKeys } from "./en/listKeys.ts";
import { ENGLISH } from "./en/texts.ts";
import { lookupMessage } from "./lookupMessage.ts";

beforeEach(() => {
  // Made up: a language with several plural forms of which some are missing, and two that fill each other up.
  addCatalogue("pl", { "n users_few": "{{count}} osoby", Follow: "Obserwuj" });
  addCatalogue("zh", { Follow: "关注", Reply: "回复" });
  addCatalogue("zh-TW", { Follow: "關注" });
  addFormatter(
    "date_short",
    (value, language) => `${language}:${value instanceof Date && value.getUTCDate()}`,
  );
});
afterEach(() => setLanguage("en"));

test.each([
  ["en", "minute ago", { count: 1 }, "1 minute ago"],
  ["en", "minute ago", { count: 0 }, "0 minutes ago"],
  ["en", "{{count}} relays", { count: 1 }, "1 relays"],
  ["en", "Top up {n} sats", { n: "1,000" }, "Top up 1,000 sats"],
  ["en", "Poll ends at {{time}}", {}, "Poll ends at {{time}}"],
  ["en", "constructor", {}, "constructor"],
  ["en", "username's following", { username: "$& {{count}} <b>", count: 5 }, "$& {{count}} <b>'s following"],
  ["en", "dm time yesterday", { yesterday: "Yesterday", time: "10:00" }, "Yesterday 10:00"],
  ["pl", "Follow", {}, "Obserwuj"],
  ["pl", "n users", { count: 3 }, "3 osoby"],
  ["pl", "n users", { count: 5 }, "5 users"],
  ["pl", "{{val, date_short}}", { val: new Date(0) }, "pl:1"],
  ["zh-TW", "Follow", {}, "關注"],
  ["zh-TW", "Reply", {}, "回复"],
  ["zh-TW", "SidebarRelays", {}, "Relays"],
])("%s: %s with %j", (language, key, values, text) => {
  setLanguage(language);
  expect(lookupMessage(key, values)).toBe(text);
});

test("names and addresses keep their own direction among words that run from right to left", () => {
  addCatalogue("ar", { "Reviews for {{relay}}": "مراجعات {{relay}}", version: "v{{version}}" });
  setLanguage("ar");
  const say = (relay: string) => lookupMessage("Reviews for {{relay}}", { relay });
  expect(say("wss://a.example/")).toBe("مراجعات \u2068wss://a.example/\u2069");
  expect(say("Greta H.")).toBe("مراجعات \u2068Greta H.\u2069");
  expect(say("Greta")).toBe("مراجعات Greta");
  expect(lookupMessage("version", { version: "1.2.3" })).toBe("v1.2.3");
});

test("a name in Arabic letters leaves the sentence that begins with it in its place", () => {
  expect(lookupMessage("username's following", { username: "نور" })).toBe(
    "\u200e\u2068نور\u2069's following",
  );
});

test("whoever draws texts hears of another language", () => {
  const heard: string[] = [];
  const stop = listenLanguage(() => heard.push(lookupMessage("Follow")));
  setLanguage("pl");
  setLanguage("pl");
  stop();
  setLanguage("zh");
  expect(heard).toEqual(["Obserwuj"]);
});

test("the list of keys is whole, and no id is shown to anybody", () => {
  const keys = listKeys();
  // So many are translated; screens add others to the list as they need them.
  expect(new Set(keys).size).toBeGreaterThanOrEqual(1024);
  const looksLikeId = /^[a-z-]+\.[a-z-]+$|^weekday_|^dm |description$|hint$|^\w*[a-z][A-Z]\w+$/;
  const shownIds = keys.filter((key) => looksLikeId.test(key) && (ENGLISH[key] ?? key) === key);
  expect(shownIds).toEqual([]);
  expect(Object.entries(ENGLISH).filter(([key, text]) => key === text)).toEqual([]);
});
