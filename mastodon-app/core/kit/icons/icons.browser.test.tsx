/*
 * Checks the registry and the icon component in a real browser: that its entries load, that an
 * icon goes from empty placeholder to drawn symbol, and that its accessible name is its own. The
 * page is cleared after each test.
 */
import { render } from "preact";
import { afterEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { clearPage, draw, find } from "../testPage.tsx";
import { getGlyphLoader } from "./glyph.ts";
import { ICONS } from "./ICONS.ts";
import { Icon } from "./Icon.tsx";

afterEach(clearPage);

it("has a drawing for each of its 121 names", async () => {
  // Names that share a drawing load the same body, so the set counts distinct drawings rather than
  // names. One failed load rejects the whole batch.
  const glyphs = await Promise.all(Object.values(ICONS).map((entry) => getGlyphLoader(entry)()));
  expect(new Set(glyphs.map(({ glyph }) => glyph.body)).size).toBe(116);
});

it("keeps its place until the drawing has come, and turns it as the name wants", async () => {
  draw([<Icon key="1" icon="reply" size="l" alt="Reply" />, <Icon key="2" icon="nope" />, <Icon key="3" />]);
  const icon = find(".icon");
  // Read before the drawing can arrive: the span carries the title itself, has no svg yet, and "l"
  // already reserves 20 pixels.
  expect([icon.title, icon.children.length, icon.style.width]).toEqual(["Reply", 0, "20px"]);
  await expect.element(page.getByRole("img", { name: "Reply" })).toBeInTheDocument();
  expect([icon.title, icon.className]).toEqual(["", "icon rtl-flip"]);
  expect(find<SVGElement>(".icon svg").style.transform).toBe("rotate(180deg) scaleX(-1)");
  // The unknown name and the absent one render nothing, which leaves one span and one symbol: 2.
  expect(document.querySelectorAll(".icon, symbol")).toHaveLength(2);
});

it("has a name of its own in every script", async () => {
  // With non-ASCII letters replaced, both titles would become "--" and share one id, so both
  // images would take the same name.
  draw(["地球", "世界"].map((title) => <Icon key={title} icon="earth" title={title} />));
  for (const name of ["地球", "世界"])
    await expect.element(page.getByRole("img", { name })).toBeInTheDocument();
});

it("says what is missing outside of its provider", () => {
  expect(() => render(<Icon icon="x" />, document.createElement("div"))).toThrow(
    "useIconSprite must be used within IconSpriteProvider",
  );
});
