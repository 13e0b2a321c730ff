/*
 * Checks the message build on a small client in a temporary folder. `beforeAll` writes one page
 * and one German translation and runs `buildMessages` once; the tests then share its result and
 * look at the catalogs, the problems and the Vite plugin. Generated code is run by importing it
 * from `data:` addresses, so it needs no server.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { getMessageId, parseMessage } from "../messageFormat.ts";
import { buildMessages, type MessageBuild } from "./buildMessages.ts";
import { writePo } from "./po.ts";

const client = resolve(import.meta.dirname, "../..");
const VOTES = "{count, plural, one {# vote} other {# votes}}";
const BY = "by {name}";
const CHOICES = "{count, plural, one {# choice} other {# choices}}";
/** Characters that could end or change the literal around the catalog. */
const TRICKY = 'A `tick`, a\u00A0blank, \\ and "';
/**
 * Catalogs are keyed by id, so the expected key is computed from the text in place of being
 * written out.
 */
const votes = getMessageId(parseMessage(VOTES));
let folder: string;
let messages: MessageBuild;

/** A client of one page that uses the texts of the real one. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "messages-"));
  await mkdir(join(folder, "locales"));
  await writeFile(
    join(folder, "page.ts"),
    `import { activateLang } from "${client}/core/i18n/activateLang.ts";
    import { msg, t } from "${client}/core/i18n/t.ts";
    const title = msg("Post", "post.title");
    export const rest = () => [t("${BY}", { name: "a" }), t("${CHOICES}", { count: 2 })];
    const page = () => [t(title), t("Search"), t("${VOTES}", { count: 1200 }), t(${JSON.stringify(TRICKY)})];
    const english = page();
    await activateLang("de-DE");
    export const drawn = [english, page()];`,
  );
  // Two entries are usable: the title, and the votes, whose empty `one` case is dropped. "Gone" is
  // a text the page doesn't use. The other three are each wrong in their own way and must fall
  // back to English.
  const german = [
    { context: "post.title", source: "Post", translation: "Beitrag" },
    { source: VOTES, translation: "{count, plural, one {} other {# Stimmen}}" },
    { source: "Search", translation: "Suche {place}" },
    { source: "Gone", translation: "Weg" },
    { source: BY, translation: "d'{name}, l'auteur" },
    { source: CHOICES, translation: "{count, plural, one {# Wahl}}" },
  ];
  await writeFile(join(folder, "locales/de-DE.po"), writePo("de-DE", german));
  messages = await buildMessages(folder);
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * Encoding is needed because a bare `#` or `%` in the code would cut or change the address.
 */
const importText = (code: string) => import(`data:text/javascript,${encodeURIComponent(code)}`);

function findCatalog(code: string): [path: string, content: string] {
  return [...messages.files].find(([path]) => path.startsWith(`locales/${code}-`)) ?? ["", ""];
}

it("makes a whole catalog of every language, with English for what is missing or wrong", async () => {
  // Only `de-DE.po` was written, so the French catalog holds plain English and serves as the base
  // for comparison.
  const { messages: english } = await importText(findCatalog("fr-FR")[1]);
  const { messages: german } = await importText(findCatalog("de-DE")[1]);
  expect(german).toEqual({
    ...english,
    "post.title": ["Beitrag"],
    [votes]: [["count", "plural", { other: ["#", " Stimmen"] }]],
  });
  // In the second problem the apostrophes act as quotes: `'{name}, l'` becomes literal text, so
  // the name would never be filled in.
  expect(messages.problems).toEqual([
    'de-DE: "Suche {place}" names {place}, which "Search" lacks',
    `de-DE: "d'{name}, l'auteur" shows "d{name}, lauteur" as it stands: write ’ for an apostrophe`,
    'de-DE: "{count, plural, one {# Wahl}}" has no "other" case for {count}',
  ]);
  expect(messages.files.size).toBe(32);
  // What isn't translated yet is one content under several names.
  expect(findCatalog("ja-JP")[0].slice(-11)).toBe(findCatalog("fr-FR")[0].slice(-11));
});

it("accents the letters of the pseudo-language, and nothing else", async () => {
  const { messages: pseudo } = await importText(findCatalog("pseudo-LOCALE")[1]);
  // Only the words are accented. The argument's name, the case names and `#` have to stay, or the
  // plural would no longer work.
  expect(pseudo[votes]).toEqual([["count", "plural", { one: ["#", " vóťé"], other: ["#", " vóťéś"] }]]);
  expect(pseudo.A1taO8).toEqual(["Śéáŕćĥ"]);
});

it("builds a client that carries ids, and shows the same as from its sources", async () => {
  // Nothing is written to disk, everything goes into one chunk, and the strict signature keeps the
  // export `drawn` that is read below.
  const built = await build({
    configFile: false,
    root: folder,
    logLevel: "warn",
    plugins: [messages.plugin],
    build: {
      write: false,
      rolldownOptions: {
        input: join(folder, "page.ts"),
        preserveEntrySignatures: "strict",
        output: { codeSplitting: false },
      },
    },
  });
  // `build` may return one result, several or a watcher. Flattening covers the first two, and a
  // watcher has no `output`.
  const [output] = [built].flat().flatMap((each) => ("output" in each ? each.output : []));
  const code = output?.type === "chunk" ? output.code : "";
  expect(code.match(/Search/g)).toHaveLength(1);
  expect(code).not.toContain("messageformat");
  const [path, catalog] = findCatalog("de-DE");
  vi.stubGlobal("document", {
    baseURI: "https://a.example/",
    documentElement: {},
    querySelector: () => null,
  });
  // The catalog's path in the bundle is swapped for its content, so that changing to German loads
  // it without a server.
  const { drawn } = await importText(
    code.replace(path, `data:text/javascript,${encodeURIComponent(catalog)}`),
  );
  // The first list was drawn before the change to German, the second after it. "Search" stays
  // English because its translation was refused, while the number still follows the language:
  // 1,200 becomes 1.200.
  expect(drawn).toEqual([
    ["Post", "Search", "1,200 votes", TRICKY],
    ["Beitrag", "Search", "1.200 Stimmen", TRICKY],
  ]);
});
