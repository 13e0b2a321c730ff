import { Answer, type Routes } from "../../shared/http.ts";
import { drawAvatar, drawScene } from "../../shared/pictures.ts";
import { people } from "../seed/people.ts";
import { DRAWINGS, isDrawing } from "./drawings.ts";

const svg = (content: string, viewBox = "0 0 100 100") =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${content}</svg>`;
const picture = (bytes: Buffer | string, type: string) =>
  new Answer(200, bytes, { "content-type": type, "cache-control": "max-age=86400" });

/** The faces of people, the landscapes above their profiles, and the town's own emoji. */
export function createPortraitRoutes(): Routes {
  const drawn = new Map<string, Promise<Buffer>>();
  const drawOnce = async (path: string, draw: () => Promise<Buffer>) => {
    const bytes = drawn.get(path) ?? draw();
    drawn.set(path, bytes);
    return picture(await bytes, "image/jpeg");
  };
  return {
    "GET /avatars/:name.jpg"({ path, params: { name = "" } }) {
      const look = people.find((person) => person.name === name)?.look;
      if (!look) return new Answer(404);
      if ("shape" in look) return drawOnce(path, () => drawAvatar(look, name));
      const field = `<path fill="hsl(${look.hue},48%,78%)" d="M-20-20h140v140H-20z"/>`;
      return picture(svg(field + DRAWINGS[look.drawing], "-20 -20 140 140"), "image/svg+xml");
    },
    "GET /banners/:name.jpg"({ path, params: { name = "" } }) {
      const hue = people.find((person) => person.name === name)?.banner;
      return hue === undefined
        ? new Answer(404)
        : drawOnce(path, () => drawScene("hills", 1500, 500, name, hue));
    },
    "GET /emoji/:name.svg"({ params: { name = "" } }) {
      return isDrawing(name) ? picture(svg(DRAWINGS[name]), "image/svg+xml") : new Answer(404);
    },
  };
}

/** The icon of a site or relay: its first letter in a colour of its own. */
export function drawIcon(site: string): Answer {
  const hue = [...site].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 360;
  const letter = /^\w/.test(site) ? site.charAt(0).toUpperCase() : "·";
  const text = `<text x="50" y="70" font-family="sans-serif" font-size="58" font-weight="700" text-anchor="middle" fill="#fff">${letter}</text>`;
  return picture(
    svg(`<path d="M0 0h100v70q0 30-30 30H30Q0 100 0 70z" fill="hsl(${hue},45%,40%)"/>${text}`),
    "image/svg+xml",
  );
}
