/** One line drawing. Its strokes take the colour of the text around it. */
export interface Glyph {
  width: number;
  height: number;
  /** SVG markup */
  body: string;
}

export type GlyphLoader = () => Promise<{ glyph: Glyph }>;

/** How a drawing is turned to serve under another name. */
export interface GlyphOptions {
  /** CSS angle */
  rotate?: string;
  flip?: "horizontal";
  /** Points along the reading direction, so it is mirrored where text runs from right to left. */
  rtl?: true;
}

export type IconEntry =
  GlyphLoader | readonly [loader: GlyphLoader, rotate: string] | ({ module: GlyphLoader } & GlyphOptions);

export function getGlyphLoader(entry: IconEntry): GlyphLoader {
  if (typeof entry === "function") return entry;
  return "module" in entry ? entry.module : entry[0];
}

export function getGlyphOptions(entry: IconEntry): GlyphOptions {
  if (typeof entry === "function") return {};
  return "module" in entry ? entry : { rotate: entry[1] };
}
