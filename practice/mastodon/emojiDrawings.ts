/**
 * Holds the custom emoji as strings of SVG shapes, put together from shared stroke settings. The
 * strings have no enclosing svg element, so whatever draws them must supply one with a 100 by 100
 * view. Shapes paint in the order written, and later ones cover earlier ones, which is why bodies
 * come before lids, eyes and highlights. The record's type promises a string for any key, yet
 * lost_cup, which EMOJIS lists, has no entry, so a lookup has to allow for undefined.
 */
const INK = `fill="none" stroke="#2f2a26" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"`;
/**
 * Swaps the fill inside INK and keeps its stroke. The search text must match INK letter for
 * letter: if INK spelled its fill differently, replace would find nothing and the shapes would
 * silently stay hollow.
 */
const outline = (fill: string) => INK.replace('fill="none"', `fill="${fill}"`);

/**
 * Draws the yellow body, then eyes and mouth, and puts `hand` last so that it lies on top of them.
 * In the fern below, each leaf pair grows with its index while its start moves left along the
 * stem: index 0 starts at 60,24 with a first curve of -18-12-26 6, index 3 at 51,66 with -36-12-41
 * 6. A minus sign there also separates two numbers, so the signs and spaces must stay as they are.
 */
const blob = (hand: string) =>
  `<path ${outline("#ffcf5c")} d="M14 84c-4-40 8-66 36-66s40 26 36 66z"/><circle cx="40" cy="48" r="4.5"/><circle cx="60" cy="48" r="4.5"/><path ${INK} d="M42 60q8 7 16 0"/>${hand}`;

/** Custom emoji by their shortcodes, each in a square of 100. */
export const EMOJI_DRAWINGS: Record<string, string> = {
  teapot: `<path ${INK} d="M76 46c18-4 18 24 0 24M24 52 8 40"/><path ${outline("#3f9a80")} d="M24 84c-8-34 4-50 26-50s34 16 26 50z"/><path ${outline("#f0a62f")} d="M40 34c0-12 20-12 20 0z"/><circle cx="50" cy="20" r="4"/>`,
  whisk: `<path ${INK} d="M34 92V56M34 56C8 38 20 8 34 8s26 30 0 48M34 8v48M34 56c-12-20-8-40 0-48M34 56c12-20 8-40 0-48"/><path ${outline("#f0a62f")} d="M29 62h10v30H29z"/><path ${INK} d="M66 40q10-8 20 0M66 56q10-8 20 0"/>`,
  lantern: `<path ${INK} d="M34 22c0-18 32-18 32 0"/><path ${outline("#ffe08a")} d="M28 34h44l6 46H22z"/><path ${outline("#0a6650")} d="M26 22h48v12H26zM20 80h60v10H20z"/><path ${outline("#f0782f")} d="M50 46c12 14 8 24 0 24s-12-10 0-24z"/>`,
  lighthouse: `<path ${outline("#fffaf0")} d="M38 36h24l8 54H30z"/><path ${outline("#c8402f")} d="M36 50h28l2 14H34z"/><path ${outline("#ffe08a")} d="M40 22h20v14H40z"/><path ${outline("#c8402f")} d="M36 22 50 8l14 14z"/><path ${INK} d="M70 28l20-6M70 34l20 4M30 28 10 22"/>`,
  fern: `<path ${INK} d="M50 94C48 60 54 34 66 10"/>${[24, 38, 52, 66]
    .map(
      (y, index) =>
        `<path d="M${60 - index * 3} ${y}q-${18 + index * 6}-12-${26 + index * 5} 6q${16 + index * 4} 6 ${26 + index * 5}-6M${60 - index * 3} ${y}q${12 + index * 5}-6 ${20 + index * 6} 10q-${12 + index * 5} 4-${20 + index * 6}-10" fill="#3a9a63"/>`,
    )
    .join("")}`,
  mushroom_red: `<path ${outline("#fff5e2")} d="M40 52h20l4 36H36z"/><path ${outline("#d1392b")} d="M10 54c0-52 80-52 80 0z"/><g fill="#fff"><circle cx="34" cy="36" r="6"/><circle cx="56" cy="26" r="5"/><circle cx="70" cy="42" r="6"/></g>`,
  snail: `<path ${outline("#d9c08a")} d="M10 84h66c12 0 14-24 10-44l-8-2c-2 20-8 26-18 28z"/><circle cx="42" cy="52" r="26" ${outline("#b86a3c")}/><path ${INK} d="M42 52q8-2 6-9t-14-2 0 20 26-4 0-26"/><path ${INK} d="M82 40l-2-18M86 40l8-16"/>`,
  blobwave: blob(`<path ${outline("#ffcf5c")} d="M80 54c10-2 14-14 8-24-6-4-10 2-10 10z"/>`),
  blobtea: blob(
    `<path ${outline("#fff")} d="M34 70h28v18H34z"/><path ${INK} d="M62 74c10 0 10 10 0 10M42 66q-3-5 0-9M54 66q-3-5 0-9"/>`,
  ),
  verified_moss: `<path ${outline("#3a9a63")} d="M50 8l12 9 15-1 4 14 12 9-6 13 3 15-14 5-8 13-14-4-14 8-10-11-15-2-1-15L4 51l10-11 2-15 15-2z"/><path d="M30 50l14 14 26-28" fill="none" stroke="#fff" stroke-width="9" stroke-linecap="round" stroke-linejoin="round"/>`,
  tram: `<path ${INK} d="M36 10h28M50 10v12"/><rect x="20" y="22" width="60" height="58" rx="10" ${outline("#0a6650")}/><path ${outline("#d8f0ff")} d="M28 34h44v20H28z"/><g fill="#ffe08a"><circle cx="32" cy="68" r="5"/><circle cx="68" cy="68" r="5"/></g><path ${INK} d="M30 90l4-8M70 90l-4-8"/>`,
  bicycle_green: `<circle cx="24" cy="66" r="18" ${INK}/><circle cx="76" cy="66" r="18" ${INK}/><path d="M24 66l16-28h26l10 28M40 38l12 28 14-28M24 66h28" fill="none" stroke="#2f9a5f" stroke-width="6" stroke-linejoin="round"/><path ${INK} d="M34 30h12M64 38l-4-12h12"/>`,
  knot: `<path d="M6 66c30 0 34-40 56-40s18 34-6 34-20-34 4-34M94 66C60 66 60 86 40 80" fill="none" stroke="#2f2a26" stroke-width="15" stroke-linecap="round"/><path d="M6 66c30 0 34-40 56-40s18 34-6 34-20-34 4-34M94 66C60 66 60 86 40 80" fill="none" stroke="#e0b873" stroke-width="8" stroke-linecap="round"/>`,
  kettle_old: `<path ${INK} d="M30 34c0-26 40-26 40 0M22 56 8 46"/><path ${outline("#8a8f94")} d="M20 84c0-34 8-50 30-50s30 16 30 50z"/><path ${INK} d="M44 60l8 8-6 8"/>`,
};
