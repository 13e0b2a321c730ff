import type { Server } from "../world.ts";
import type { Entity } from "./account.ts";

/** Shortcodes of the custom emoji that every server has, with their category. */
export const EMOJIS: Record<string, string | null> = {
  teapot: "Kitchen",
  whisk: "Kitchen",
  lantern: "Lights",
  lighthouse: "Lights",
  fern: "Garden",
  mushroom_red: "Garden",
  snail: "Garden",
  blobwave: "Faces",
  blobtea: "Faces",
  verified_moss: "Faces",
  tram: "Town",
  bicycle_green: "Town",
  knot: null,
  kettle_old: null,
  // Its picture is gone, as those of servers that have closed.
  lost_cup: null,
  // More than a picker shows at once.
  ...Object.fromEntries(
    Array.from({ length: 124 }, (_, index) => [
      `tile_${String(index + 1).padStart(3, "0")}`,
      "Tiles of the town",
    ]),
  ),
};

/** Still drawn where somebody has used them, but offered to nobody. */
const RETIRED = new Set(["kettle_old", "lost_cup"]);

export function showEmoji(server: Server, shortcode: string): Entity {
  const url = `${server.origin}/media/emoji-${shortcode}.png`;
  return {
    shortcode,
    url,
    static_url: url,
    visible_in_picker: !RETIRED.has(shortcode),
    category: EMOJIS[shortcode] ?? null,
    featured: shortcode === "teapot",
  };
}

export function extractEmojis(server: Server, text: string): Entity[] {
  const names = [...text.matchAll(/:(\w+):/g)].map(([, name = ""]) => name).filter((name) => name in EMOJIS);
  return [...new Set(names)].map((name) => showEmoji(server, name));
}
