import { drawAvatar, drawScene } from "../../bluesky/seed/pictures.ts";
import { Answer, type Routes } from "../http.ts";
import { people } from "../seed/people.ts";

const STROKE = 'fill="none" stroke="#2d2118" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"';
/** Small drawings on a field of 100 by 100. */
const EMOJIS: Record<string, string> = {
  kettle: `<path d="M22 78q-4-34 14-46h28q18 12 14 46z" fill="#e8930c" ${STROKE.replace('fill="none" ', "")}/><path d="M24 54 8 44m28-12q14-24 28 0M50 32v-7" ${STROKE}/>`,
  vane: `<path d="M50 92V30M14 40h66M80 40 66 30m14 10-14 10M50 30q-4-16 12-20 0 16-12 20" ${STROKE}/><path d="M14 32v16l16-8z" fill="#0f8f77"/>`,
  boat: `<path d="M12 62h76L74 84H26z" fill="#1f6fb2"/><path d="M12 62h76L74 84H26zM50 62V14l28 38H50" ${STROKE}/>`,
  ladder: `<path d="M32 8v84M68 8v84M32 24h36M32 42h36M32 60h36M32 78h36" ${STROKE}/>`,
  soup: `<path d="M10 48h80q-4 36-40 36T10 48z" fill="#c8553d"/><path d="M10 48h80q-4 36-40 36T10 48zM34 34q-6-10 0-18m16 18q-6-10 0-18m16 18q-6-10 0-18" ${STROKE}/>`,
  lamp: `<path d="M32 34h36l8 44H24z" fill="#ffd166"/><path d="M32 34h36l8 44H24zM38 34q12-34 24 0M20 78h60v10H20z" ${STROKE}/>`,
};

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${content}</svg>`;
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
      return look ? drawOnce(path, () => drawAvatar(look, name)) : new Answer(404);
    },
    "GET /banners/:name.jpg"({ path, params: { name = "" } }) {
      const hue = people.find((person) => person.name === name)?.banner;
      return hue === undefined
        ? new Answer(404)
        : drawOnce(path, () => drawScene("hills", 1500, 500, name, hue));
    },
    "GET /emoji/:name.svg"({ params: { name = "" } }) {
      const drawing = EMOJIS[name];
      return drawing ? picture(svg(drawing), "image/svg+xml") : new Answer(404);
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
