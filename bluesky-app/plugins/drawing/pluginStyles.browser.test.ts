import { afterEach, expect, test, vi } from "vitest";
import { assertSafeInlineStyleValue, assertSafeSvgValue, cssStringLiteral } from "./cssValues.ts";
import { isValidFontWeight } from "./fontFaces.ts";
import { validatePluginCss } from "./pluginCss.ts";
import { holdPluginStyles, PluginStylesLoader } from "./pluginStylesLoader.ts";

const URL_TEXT = "https://evil.example/x";
const loader = new PluginStylesLoader();
const sheets = () => document.adoptedStyleSheets.map((sheet) => sheet.cssRules[0]?.cssText ?? "");

afterEach(() => {
  for (const id of ["p", "q"]) loader.unmount(id);
});

test.each([
  [`p { background: url(${URL_TEXT}) }`, "disallowed url() in background-image"],
  [
    `@media all { @supports (color: red) { p { a & { cursor: url(${URL_TEXT}), auto } } } }`,
    "url() in cursor",
  ],
  [`p { background: IMAGE-SET("${URL_TEXT}" 1x) }`, "disallowed url()"],
  [`p { --x: url(${URL_TEXT}) }`, "disallowed url() in --x"],
  [`p { content: "a url(" }`, "disallowed url() in content"],
  [`@keyframes a { to { background-image: url(${URL_TEXT}) } }`, "disallowed url()"],
  [`@font-face { font-family: a; src: local("Arial") }`, "@font-face not allowed"],
  ["input { -webkit-text-security: disc }", "-webkit-text-security not allowed"],
  ["@namespace svg 'http://www.w3.org/2000/svg';", "@namespace not allowed"],
  // These read as harmless one property at a time.
  [`p { background: url(${URL_TEXT}) var(--n,) }`, "disallowed url()"],
  [`p { --x: u\\72l(${URL_TEXT}); background: var(--x) }`, "disallowed url()"],
  [`@property --x { syntax: "*"; inherits: false; initial-value: url(${URL_TEXT}) }`, "url() in @property"],
  [`@function --f() { result: u\\000072 l(${URL_TEXT}) }`, "disallowed url() in @function"],
])("refuses %s", (css, message) => {
  expect(() => validatePluginCss(css)).toThrow(message);
});

test.each([
  `p { color: red; width: calc(1px + 2px) }`,
  `p::before { content: "\\201C" }`,
  `p { --icon: "\\f101" }`,
  `[style*="url("] { color: red }`,
  `p { --x: xurl(1) }`,
  `@layer a; @container (width > 1px) { p { color: var(--ink) } }`,
])("takes %s", (css) => {
  expect(validatePluginCss(css).cssRules.length).toBeGreaterThan(0);
});

test.each([
  [assertSafeInlineStyleValue, "\\75rl(x)", "disallowed escape in x"],
  [assertSafeInlineStyleValue, "image (x)", "disallowed url() in x"],
  [assertSafeSvgValue, "url(#g)", "disallowed url() in x"],
  [assertSafeSvgValue, ["url(#g)"], "disallowed url() in x"],
  [assertSafeSvgValue, 5, null],
  [assertSafeInlineStyleValue, "rgb(1 2 3)", null],
] as [(name: string, value: unknown) => void, unknown, string | null][])(
  "judges a single value: %o %j",
  (assertSafe, value, message) => {
    if (message) expect(() => assertSafe("x", value)).toThrow(message);
    else assertSafe("x", value);
  },
);

test.each([
  ["400", true],
  ["bold", true],
  [" 400 ", true],
  ["1000", true],
  ["100 900", true],
  ["Bold", false],
  ["0", false],
  ["1001", false],
  ["900 100", false],
  ["400.5", false],
  ["+400", false],
  [" bold", false],
  [400, false],
  ["1 2 3", false],
])("a font weight %j is valid: %s", (weight, isValid) => {
  expect(isValidFontWeight(weight)).toBe(isValid);
});

test("sheets come, are replaced at the end and go with their plugin", () => {
  loader.mount("p", "a { top: 1px }");
  loader.mountSnippet("p", 0, "b { top: 2px }");
  loader.mountSnippet("q", 0, "i { top: 3px }");
  expect(() => loader.mountSnippet("p", 0, `b { background: url(${URL_TEXT}) }`)).toThrow();
  expect(sheets()).toEqual(["a { top: 1px; }", "b { top: 2px; }", "i { top: 3px; }"]);
  loader.mountSnippet("p", 0, "b { top: 4px }");
  expect(sheets()).toEqual(["a { top: 1px; }", "i { top: 3px; }", "b { top: 4px; }"]);
  loader.unmountSnippet("p", 9);
  expect(() => loader.mount("p", "@font-face { font-family: a }")).toThrow();
  expect(sheets()).toEqual(["i { top: 3px; }", "b { top: 4px; }"]);
  loader.unmount("p");
  expect(sheets()).toEqual(["i { top: 3px; }"]);
});

test("of a plugin that never stops adding snippets the newest five hundred have an effect", () => {
  for (let id = 0; id < 500; id++) loader.mountSnippet("p", id, `a { top: ${id}px }`);
  loader.mountSnippet("p", 0, "b { top: 0px }");
  expect(sheets()).toHaveLength(500);
  loader.mountSnippet("p", 500, "i { top: 0px }");
  expect(sheets()).toHaveLength(500);
  expect(sheets()[0]).toBe("a { top: 2px; }");
  expect(sheets().slice(-2)).toEqual(["b { top: 0px; }", "i { top: 0px; }"]);
});

test("fonts can be used under any name, and their bytes are let go", async () => {
  const revoke = vi.spyOn(URL, "revokeObjectURL");
  const family = 'A "b\\c"; } x {';
  const font = { family, file: "a.WOFF2", blob: new Blob(["x"]) };
  loader.mountFonts("p", [font]);
  const rule = document.adoptedStyleSheets[0]?.cssRules[0];
  if (!(rule instanceof CSSFontFaceRule)) throw new Error("No font face");
  expect(document.adoptedStyleSheets[0]?.cssRules).toHaveLength(1);
  expect(rule.style.getPropertyValue("src")).toMatch(/^url\("blob:.*"\) format\("?woff2"?\)$/);
  const element = document.createElement("p");
  element.style.setProperty("font-family", cssStringLiteral(family));
  expect(element.style.fontFamily).toBe(rule.style.getPropertyValue("font-family"));

  expect(() => loader.mountFonts("p", [font, { ...font, weight: "0" }])).toThrow(
    'fonts[1] invalid weight "0"',
  );
  expect(() => loader.mountFonts("p", [{ ...font, style: "Italic" }])).toThrow(
    'fonts[0] invalid style "Italic"',
  );
  expect(document.adoptedStyleSheets).toHaveLength(1);
  expect(revoke).not.toHaveBeenCalled();
  loader.mountFonts("p", []);
  expect(document.adoptedStyleSheets).toEqual([]);
  expect(revoke).toHaveBeenCalledOnce();
});

test("while plugin styles are held none has an effect, new ones neither", () => {
  const getMargin = () => getComputedStyle(document.body).marginTop;
  const before = getMargin();
  loader.mount("p", "body { margin-top: 71px !important }");
  expect(getMargin()).toBe("71px");
  const releases = [holdPluginStyles(), holdPluginStyles()];
  loader.mountSnippet("q", 0, "body { margin-top: 72px !important }");
  expect(getMargin()).toBe(before);
  releases[0]?.();
  releases[0]?.();
  expect(getMargin()).toBe(before);
  releases[1]?.();
  expect(getMargin()).toBe("72px");
});
