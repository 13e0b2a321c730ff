import { Answer, type Call, type Routes } from "../../shared/http.ts";
import { drawAvatarShape, type Look } from "../../shared/pictures.ts";
import type { Addresses } from "../addresses.ts";

const SIZE = 400;
const SHAPES: Look["shape"][] = ["dog", "bird", "cup", "moon", "boat", "face"];
const MOTIONS = {
  hops: { words: "happy yes love joy", type: "translate", values: "0 0;0 -70;0 0" },
  spins: { words: "congratulations party wow", type: "rotate", values: "0 200 200;360 200 200" },
  nods: { words: "yes ok agree thanks", type: "rotate", values: "0 200 380;12 200 380;0 200 380" },
  sways: { words: "cry sad no goodbye", type: "rotate", values: "-8 200 400;8 200 400;-8 200 400" },
  shrinks: { words: "shy oops monday", type: "scale", values: "1;0.6;1" },
  grows: { words: "love heart congratulations", type: "scale", values: "0.7;1;0.7" },
};
type Motion = keyof typeof MOTIONS;
const isMotion = (name: string | undefined): name is Motion => name !== undefined && name in MOTIONS;

const GIFS = SHAPES.flatMap((shape) =>
  Object.entries(MOTIONS).map(([motion, { words }]) => ({
    name: `${shape}-${motion}`,
    title: `${shape} ${motion}`,
    words,
  })),
);

function draw(name: string): string {
  const [shape, motion] = name.split("-");
  const known = SHAPES.find((each) => each === shape) ?? "moon";
  const { type, values } = MOTIONS[isMotion(motion) ? motion : "hops"];
  const hue = (SHAPES.indexOf(known) * 60 + values.length * 9) % 360;
  const animation = `<animateTransform attributeName="transform" type="${type}" values="${values}" dur="1.2s" repeatCount="indefinite"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}"><rect width="${SIZE}" height="${SIZE}" fill="hsl(${hue},55%,55%)"/><g>${drawAvatarShape({ hue, shape: known }, name)}${animation}</g></svg>`;
}

export const GIF_KEY = "practice-key";

/** A search for moving pictures, page by page. */
export function createGifRoutes(addresses: Addresses): Routes {
  const find = ({ params, query, site }: Call, text: string) => {
    if (params.key !== GIF_KEY)
      return new Answer(401, { result: false, errors: { message: ["The key is wrong"] } });
    const words = text.toLowerCase().split(/\s+/).filter(Boolean);
    const found = GIFS.filter((gif) => words.every((word) => `${gif.title} ${gif.words}`.includes(word)));
    const page = Number(query.get("page") ?? 1);
    const perPage = Number(query.get("per_page") ?? 24);
    const data = found.slice((page - 1) * perPage, page * perPage).map(({ name, title }) => {
      const rendition = {
        url: `${addresses.getOrigin(site)}/files/${name}.gif`,
        width: SIZE,
        height: SIZE,
        size: 2000,
      };
      const file = { hd: { gif: rendition }, md: { gif: rendition }, sm: { gif: rendition } };
      return { id: GIFS.findIndex((gif) => gif.name === name) + 1, slug: name, title, type: "gif", file };
    });
    return {
      result: true,
      data: { data, current_page: page, per_page: perPage, has_next: page * perPage < found.length },
    };
  };
  return {
    "GET /api/v1/:key/gifs/trending": (call) => find(call, ""),
    "GET /api/v1/:key/gifs/search": (call) => find(call, call.query.get("q") ?? ""),
    "GET /files/:name.gif": ({ params }) =>
      new Answer(200, draw(params.name ?? ""), { "content-type": "image/svg+xml" }),
  };
}
