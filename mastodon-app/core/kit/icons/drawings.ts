import type { Glyph } from "./glyph.ts";

/** In one file: whoever loses the network later still sees icons that were not shown before. */
export const drawings = import.meta.glob<Glyph>("./glyphs/*.ts", { eager: true, import: "glyph" });
