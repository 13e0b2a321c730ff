import { cssStringLiteral } from "./cssValues.ts";

/** A font of a plugin's manifest with its bytes. */
export interface FontDescriptor {
  family: string;
  file: string;
  weight?: string | undefined;
  style?: string | undefined;
  blob: Blob;
}

const FONT_STYLES: readonly unknown[] = ["normal", "italic", "oblique"];
const FONT_WEIGHT_KEYWORDS: readonly string[] = ["normal", "bold"];

function isValidFontWeightNumber(text: string): boolean {
  // The pattern comes first because `Number` alone would also take "1e2" or "0x10".
  return /^[0-9]{1,4}$/.test(text) && Number(text) >= 1 && Number(text) <= 1000;
}

/** A keyword, a number or, for variable fonts, a range of two. */
export function isValidFontWeight(weight: unknown): boolean {
  if (typeof weight !== "string") return false;
  if (FONT_WEIGHT_KEYWORDS.includes(weight)) return true;
  const parts = weight.trim().split(/\s+/);
  const [first, last = first] = parts;
  // A single number is its own upper end: "700" compares 700 with 700. "100 900" passes, "900 100"
  // fails.
  return parts.length <= 2 && parts.every(isValidFontWeightNumber) && Number(first) <= Number(last);
}

export function validateFonts(fonts: readonly FontDescriptor[]): void {
  for (const [index, { weight = "400", style = "normal" }] of fonts.entries()) {
    if (!isValidFontWeight(weight)) throw new Error(`fonts[${index}] invalid weight "${weight}"`);
    if (!FONT_STYLES.includes(style)) throw new Error(`fonts[${index}] invalid style "${style}"`);
  }
}

/** Weight and style stand as they are: `validateFonts` has passed them. */
export function buildFontFaceRule(font: FontDescriptor, url: string): string {
  const { family, file, weight = "400", style = "normal" } = font;
  const format = file.toLowerCase().endsWith(".woff2") ? "woff2" : "woff";
  const declarations = [
    `font-family: ${cssStringLiteral(family)};`,
    `src: url(${cssStringLiteral(url)}) format(${cssStringLiteral(format)});`,
    `font-weight: ${weight};`,
    `font-style: ${style};`,
  ];
  return `@font-face { ${declarations.join(" ")} }`;
}
