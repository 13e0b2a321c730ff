import type { Picture } from "../types.ts";

/** Pictures that stand in no note: of articles, groups and shows. */
export const pagePictures = {
  roofs: { scene: "town", width: 1600, height: 900, alt: "Roofs at noon" },
  fold: { scene: "tiles", width: 1600, height: 900 },
  lamps: { scene: "night", width: 1600, height: 900, alt: "Lamps along a pier" },
  cloth: { scene: "hills", width: 1200, height: 1500, alt: "A kite above a hill" },
  street: { scene: "town", width: 1200, height: 1200, alt: "Wet street, one umbrella", movedTo: "depot" },
  wires: { scene: "bird", width: 1200, height: 900, alt: "A bird that pretends to be a note" },
  pots: { scene: "pots", width: 800, height: 800 },
} satisfies Record<string, Picture>;
