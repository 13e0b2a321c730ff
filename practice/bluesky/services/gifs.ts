import { drawAvatarShape, type Look } from "../../shared/pictures.ts";
import { readSampleVideo } from "../../shared/sampleVideo.ts";
import { getLimit, RawAnswer, type Routes } from "./router.ts";

const SIZE = 400;
const SHAPES: Look["shape"][] = ["dog", "bird", "cup", "moon", "boat", "face"];

/** How a picture moves, and what people search for when they want it. */
const MOTIONS = {
  hops: { tags: "happy yes love joy", type: "translate", values: "0 0;0 -70;0 0" },
  spins: { tags: "congratulations party wow", type: "rotate", values: "0 200 200;360 200 200" },
  nods: { tags: "yes ok agree thanks", type: "rotate", values: "0 200 380;12 200 380;0 200 380" },
  sways: { tags: "cry sad no goodbye", type: "rotate", values: "-8 200 400;8 200 400;-8 200 400" },
  grows: { tags: "love heart congratulations", type: "scale", values: "0.7;1;0.7" },
} as const;
type Motion = keyof typeof MOTIONS;

interface Gif {
  id: string;
  title: string;
  tags: string;
  /** Beside the picture there is a film of it. */
  hasVideo: boolean;
}

const GIFS: Gif[] = [
  { id: "climber-falls", title: "climber falls", tags: "fail no oops monday cry", hasVideo: true },
  ...Object.entries(MOTIONS).flatMap(([motion, { tags }]) =>
    SHAPES.map((shape) => ({ id: `${shape}-${motion}`, title: `${shape} ${motion}`, tags, hasVideo: false })),
  ),
];

function drawGif(id: string): string {
  const [shape, motion] = id.split("-");
  const { type, values } = MOTIONS[motion as Motion] ?? MOTIONS.hops;
  const known = SHAPES.find((each) => each === shape) ?? "moon";
  const hue = (SHAPES.indexOf(known) * 60 + values.length * 9) % 360;
  const animation = `<animateTransform attributeName="transform" type="${type}" values="${values}" dur="1.2s" repeatCount="indefinite"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}"><rect width="${SIZE}" height="${SIZE}" fill="hsl(${hue},55%,55%)"/><g>${drawAvatarShape({ hue, shape: known }, id)}${animation}</g></svg>`;
}

/** A search for GIFs, and the proxies that serve them; the pictures are drawn, and move. */
export function createGifRoutes(port: number): Routes {
  const createView = ({ id, title, hasVideo }: Gif) => {
    const origin = `http://klipy.localhost:${port}/ii/${id}`;
    const dims = hasVideo ? [320, 180] : [SIZE, SIZE];
    const describe = (name: string, size = dims) => ({
      url: `${origin}/${name}`,
      dims: size,
      duration: 0,
      size: 0,
    });
    return {
      id,
      title,
      content_description: title,
      created: 0,
      hasaudio: false,
      hascaption: false,
      flags: "",
      tags: [],
      itemurl: origin,
      url: origin,
      media_formats: {
        gif: describe(`${id}.gif`),
        tinygif: describe(`${id}-small.gif`, [dims[0] ?? SIZE, dims[1] ?? SIZE]),
        preview: describe(`${id}-still.gif`),
        ...(hasVideo ? { mp4: describe(`${id}.mp4`), webm: describe(`${id}.webm`) } : {}),
      },
    };
  };
  const find = (text: string, call: Parameters<typeof getLimit>[0]) => {
    const words = text.toLowerCase().split(/\s+/).filter(Boolean);
    const found = GIFS.filter(({ title, tags }) => words.every((word) => `${title} ${tags}`.includes(word)));
    const start = Number(call.query.get("pos") ?? 0);
    const end = start + getLimit(call, 30, 50);
    return { results: found.slice(start, end).map(createView), next: end < found.length ? String(end) : "" };
  };
  const serve = async (path: string) => {
    if (/\.(mp4|webm)$/.test(path)) {
      return new RawAnswer(await readSampleVideo(), { "content-type": "video/mp4" });
    }
    const [, , id = ""] = path.split("/");
    return new RawAnswer(drawGif(id), { "content-type": "image/svg+xml" });
  };
  return {
    "/klipy/v2/search": (call) => find(call.query.get("q") ?? "", call),
    "/klipy/v2/featured": (call) => find("", call),
    "/ii/": ({ path }) => serve(path),
    "/tenor/": ({ path }) => serve(path),
  };
}
