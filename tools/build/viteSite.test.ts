/*
 * Builds one small made-up site with Vite and checks what comes out. The sources go to a temporary
 * folder, a single build before all tests fills the shared site, and the tests only read from it.
 * Most of them search the built text for strings that the sources print or export, which shows in
 * which file a module ended up.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { BuiltSite } from "../clientDescription.ts";
import { buildViteSite } from "./viteSite.ts";

/**
 * Each of the five imports the chip, just enough to reach MANY_PARTS; with four, no common script
 * would be made.
 */
const PLACES = ["home", "search", "profile", "lists", "settings"];

/** Two pages; both use the card, the first one at once and the other one late. */
const SOURCES = {
  "package.json": '{ "version": "1.2.3" }',
  "index.html":
    '<!doctype html><head><meta charset="utf-8"><script>early()</script></head><script type="module" src="./main.ts"></script>',
  "compose/index.html":
    '<!doctype html><head><meta charset="utf-8"></head><script type="module" src="../composePage.ts"></script>',
  "main.ts": `import "./base.css"; import { card } from "./card.ts"; import { settings } from "./settings.ts";
    console.log("main page", card, settings.server, import.meta.env.VERSION); import("./late-page.ts"); import("./feed.ts");
    import("./menu.ts"); import("./dialog.ts"); ${PLACES.map((name) => `import("./${name}.ts");`).join(" ")}`,
  "feed.ts": 'import { card } from "./card.ts"; import "./feed.css"; console.log("first part", card);',
  "feed.css": ".feed { top: 0 }",
  "composePage.ts": 'console.log("compose page"); import("./late-page.ts");',
  ...Object.fromEntries(
    ["menu", "dialog"].map((name) => [
      `${name}.ts`,
      `import { layer } from "./layer.ts"; console.log("${name}", layer);`,
    ]),
  ),
  "layer.ts": 'export const layer = [Math.random(), "layer"];',
  ...Object.fromEntries(
    PLACES.map((name) => [`${name}.ts`, `import { chip } from "./chip.ts"; console.log("${name}", chip);`]),
  ),
  "chip.ts": 'import "./chip.css"; export const chip = [Math.random(), "chip"];',
  "chip.css": ".chip { top: 0 }",
  "late-page.ts": 'import "./late.css"; import { card } from "./card.ts"; console.log("late page", card);',
  "card.ts": 'import "./card.css"; export const card = [Math.random(), "card"];',
  "settings.ts": 'export const settings = { server: "public", colour: "red" };',
  "serviceWorker.ts": 'import { settings } from "./settings.ts"; console.log("worker", settings.server);',
  "base.css": ".base { top: 0 }",
  "card.css": ".card { top: 0 }",
  "late.css": ".late { top: 0 }",
  "public/robots.txt": "Welcome",
};
let folder: string;
let site: BuiltSite;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "site-"));
  for (const [path, content] of Object.entries(SOURCES)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), content);
  }
  site = await buildViteSite(
    {
      folder,
      pages: { index: "index.html", composePage: "compose/index.html" },
      preloadedPart: "feed.ts",
      laterParts: ["menu.ts", "dialog.ts"],
      scripts: { "serviceWorker.js": "serviceWorker.ts" },
      isRelocatable: true,
      settings: {
        path: join(folder, "settings.ts"),
        exportName: "settings",
        values: { server: "public", colour: "red" },
      },
      // The bare server name is enough to find the setting again in the page's policy.
      getPolicy: ({ server }) => ({ "connect-src": server }),
    },
    { settings: { server: "practice" } },
  );
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * A path that the site lacks reads as empty text, so a check that something is absent would pass
 * for it, too.
 */
const read = (path: string) => site.files.get(path)?.toString() ?? "";
/** The files that a page fetches before it shows anything. */
const listFetched = (page: string) =>
  [...read(page).matchAll(/(?:src|href)="\.{1,2}(\/assets[^"]+)"/g)].map(([, path = ""]) => path);

test("a page fetches its own code, the part that it begins with and one style sheet, nothing that may be needed later", () => {
  const fetched = listFetched("/index.html");
  const styles = fetched.filter((path) => path.endsWith(".css"));
  // One sheet for the page and its first part, in the order of the imports: main.ts brings base,
  // then the card, and feed.ts comes last.
  expect(styles.map(read)).toEqual([expect.stringMatching(/\.base.*\.card.*\.feed/s)]);
  const code = fetched.map(read).join("");
  expect(code).toContain("main page");
  expect(code).toContain("first part");
  // The minified code has its strings in backticks, so the quotes of the expected text are
  // exchanged for them.
  expect(code).toContain('"1.2.3"'.replaceAll('"', "`"));
  expect(code).not.toMatch(/late page|compose page|\.late/);
});

// The late page is loaded by both pages and imports the card, which main.ts uses as well. If the
// card stood in the first page's own script, the compose page would run main.ts just to get it; so
// it has to be in a script apart.
test("no page runs the script of another one, whatever it loads later", () => {
  const [entry = ""] = listFetched("/index.html");
  expect(read(entry)).toContain("main page");
  const others = [...site.files].filter(([path]) => path.endsWith(".js") && path !== entry);
  // Scripts lie side by side in the assets folder and name each other without it, so only the bare
  // file name is searched for.
  expect(others.filter(([, code]) => code.includes(entry.slice("/assets/".length)))).toEqual([]);
});

test("other settings reach every script, and what they leave out stays", () => {
  const code = [...site.files].filter(([path]) => path.endsWith(".js")).map(([, content]) => `${content}`);
  // Once for the page and once for the service worker, which is bundled by itself and has its own
  // copy of the settings.
  expect(code.filter((text) => text.includes("practice"))).toHaveLength(2);
  expect(code.join("")).not.toContain("public");
  expect(read("/serviceWorker.js")).toContain("practice");
});

test("what is fetched together, and what many parts need, is in few files, none of which comes at first", () => {
  const scripts = [...site.files].filter(([path]) => /^\/assets.*js$/.test(path));
  // With its backticks the text matches a whole string in the code, not a file name in an import
  // such as that of the menu's script.
  const findWith = (text: string) =>
    scripts.filter(([, code]) => code.includes(`\`${text}\``)).map(([path]) => path);
  // The rest must be empty, as a second file with the layer would mean that it was copied. Menu
  // and dialog are both later parts, so they share its file.
  const [later = "", ...rest] = findWith("layer");
  expect([findWith("menu"), findWith("dialog"), rest]).toEqual([[later], [later], []]);
  // The chip is small and needed by five parts, so it gets a script of its own that none of the
  // five contains.
  const [common = ""] = findWith("chip");
  expect(PLACES.flatMap(findWith)).not.toContain(common);
  expect(listFetched("/index.html")).not.toContain(later);
  expect(listFetched("/index.html")).not.toContain(common);
});

test("files are named so that versions of one can be told from those of others", () => {
  const names = [...site.files.keys()].filter((path) => path.startsWith("/assets/"));
  // A name may hold just one dash, the one before the hash: late-page.ts therefore turns up as
  // latePage.
  for (const name of names) expect(name).toMatch(/^\/assets\/\w+-[0-9a-f]{10}\.(js|css)$/);
  // Its script and its style sheet.
  expect(names.filter((name) => name.includes("latePage"))).toHaveLength(2);
  // The commit hash and the build date, which differ between runs, are left out of the comparison.
  expect(JSON.parse(read("/version.json"))).toMatchObject({ version: "1.2.3" });
  expect(read("/robots.txt")).toBe("Welcome");
});

test("the policy follows the settings and allows the scripts in the page", () => {
  // The policy comes right after the charset. The recipe's policy names no script-src, so 'self'
  // is the default, and the hash of the inline call to early follows it.
  expect(read("/index.html")).toMatch(
    /<meta charset="utf-8"><meta [^>]*connect-src practice; script-src 'self' 'sha256-/,
  );
});
