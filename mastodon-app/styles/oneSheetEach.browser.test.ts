/*
 * Reads all style sheets as text, collects which sheets style each plain class or element name,
 * and fails when a name turns up in two.
 */
import { expect, it } from "vitest";

const sheets = import.meta.glob<string>(["../**/*.css", "!../dist/**", "!../node_modules/**"], {
  query: "?raw",
  import: "default",
  eager: true,
});
/** It changes much of the page at once, and only while it is asked for. */
const CLOAK = "./cloak.css";
/**
 * A lone class or a hyphenated element name; `.a:hover` and `.a .b` don't count, so other sheets
 * may use those.
 */
const NAME = /^(\.[\w-]+|[a-z]+(-[a-z]+)+)$/;

it("a class gets its own look in one sheet, whichever of them has loaded first", () => {
  const places = new Map<string, Set<string>>();
  for (const [path, text] of Object.entries(sheets)) {
    if (path === CLOAK || path.includes("node_modules")) continue;
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(text);
    const rules = [...sheet.cssRules].filter((rule) => rule instanceof CSSStyleRule);
    for (const name of rules.flatMap(({ selectorText }) => selectorText.split(/,\s*/))) {
      if (NAME.test(name)) places.set(name, (places.get(name) ?? new Set()).add(path));
    }
  }
  // Guards against a glob that finds nothing, with which the next check would pass emptily.
  expect(places.size).toBeGreaterThan(100);
  expect([...places].filter(([, paths]) => paths.size > 1)).toEqual([]);
});
