import type { Glyph } from "./glyph.ts";

const drawings = import.meta.glob<{ glyph: Glyph }>("./glyphs/*.ts");

/** Fetches one drawing, each a file of its own. */
export async function loadGlyph(name: string): Promise<{ glyph: Glyph }> {
  const load = drawings[`./glyphs/${name}.ts`];
  if (!load) throw new Error(`No drawing "${name}"`);
  return load();
}
