import sharp from "sharp";
import { createRandom } from "./random.ts";

export type Scene = "sea" | "hills" | "night" | "bread" | "pots" | "tiles" | "town" | "bird";

/** How a person's pictures are drawn; nothing for somebody who never chose one. */
export interface Look {
  hue: number;
  shape: "face" | "bird" | "hills" | "letter" | "boat" | "tag" | "dog" | "moon" | "cup";
}

interface Canvas {
  width: number;
  height: number;
  hue: number;
  random: () => number;
}

const hsl = (hue: number, saturation: number, lightness: number, alpha = 1) =>
  `hsla(${Math.round((hue + 360) % 360)},${saturation}%,${lightness}%,${alpha})`;

function gradient(id: string, colours: string[]): string {
  const stops = colours.map(
    (colour, position) => `<stop offset="${position / (colours.length - 1)}" stop-color="${colour}"/>`,
  );
  return `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1">${stops.join("")}</linearGradient>`;
}

/** A ridge from one side to the other, filled down to the lower edge. */
function ridge({ width, height, random }: Canvas, top: number, roughness: number, fill: string): string {
  const steps = 24;
  let level = top;
  const points = Array.from({ length: steps + 1 }, (_, step) => {
    level += (random() - 0.5) * roughness + (top - level) * 0.15;
    return `${((step / steps) * width).toFixed(0)},${(level * height).toFixed(0)}`;
  });
  return `<polygon fill="${fill}" points="0,${height} ${points.join(" ")} ${width},${height}"/>`;
}

function sky({ width, height, hue }: Canvas, colours: string[]): string {
  return `<defs>${gradient(`sky${hue}`, colours)}</defs><rect width="${width}" height="${height}" fill="url(#sky${hue})"/>`;
}

function disc(canvas: Canvas, x: number, y: number, radius: number, fill: string): string {
  const { width, height } = canvas;
  return `<circle cx="${x * width}" cy="${y * height}" r="${radius * Math.min(width, height)}" fill="${fill}"/>`;
}

const SCENES: Record<Scene, (canvas: Canvas) => string> = {
  sea(canvas) {
    const { width, height, hue, random } = canvas;
    const waves = Array.from({ length: 60 }, () => {
      const depth = random();
      const y = (0.56 + depth * 0.44) * height;
      const length = (0.03 + depth * 0.12) * width;
      const x = random() * width;
      return `<path d="M${x} ${y}q${length / 2} ${-6 * depth - 2} ${length} 0" stroke="${hsl(hue, 40, 78, 0.5)}" stroke-width="${1 + depth * 4}" fill="none"/>`;
    });
    const birds = Array.from({ length: 9 }, () => {
      const x = random() * width;
      const y = (0.3 + random() * 0.22) * height;
      const span = width * (0.006 + random() * 0.01);
      return `<path d="M${x - span} ${y - span / 2}q${span / 2} ${-span / 3} ${span} ${span / 2}q${span / 2} ${-span} ${span} ${-span / 2}" stroke="${hsl(hue, 30, 15)}" stroke-width="${span / 4}" fill="none"/>`;
    });
    return [
      sky(canvas, [hsl(hue, 45, 70), hsl(hue - 170, 60, 88)]),
      disc(canvas, 0.7, 0.42, 0.07, hsl(45, 90, 90, 0.9)),
      `<rect y="${height * 0.55}" width="${width}" height="${height * 0.45}" fill="${hsl(hue, 42, 38)}"/>`,
      ...waves,
      ...birds,
    ].join("");
  },
  hills(canvas) {
    const { hue } = canvas;
    return [
      sky(canvas, [hsl(hue, 50, 62), hsl(hue - 190, 80, 82)]),
      disc(canvas, 0.3, 0.4, 0.09, hsl(40, 95, 88)),
      ridge(canvas, 0.55, 0.12, hsl(hue, 30, 55)),
      ridge(canvas, 0.68, 0.14, hsl(hue, 34, 38)),
      ridge(canvas, 0.82, 0.1, hsl(hue, 40, 22)),
    ].join("");
  },
  night(canvas) {
    const { width, height, hue, random } = canvas;
    const stars = Array.from({ length: 140 }, () =>
      disc(canvas, random(), random() * 0.8, 0.001 + random() * 0.003, "#fff"),
    );
    const windows = Array.from({ length: 40 }, () => {
      const x = random() * width;
      const y = (0.84 + random() * 0.14) * height;
      return `<rect x="${x}" y="${y}" width="${width / 90}" height="${width / 70}" fill="${hsl(45, 95, 70)}"/>`;
    });
    return [
      sky(canvas, [hsl(hue, 55, 12), hsl(hue + 30, 45, 36)]),
      ...stars,
      disc(canvas, 0.75, 0.24, 0.08, hsl(50, 60, 90)),
      ridge(canvas, 0.8, 0.05, hsl(hue, 40, 8)),
      ...windows,
    ].join("");
  },
  bread(canvas) {
    const { width, height, random } = canvas;
    const size = Math.min(width, height) * 0.17;
    const loaves = Array.from({ length: 6 }, (_, index) => {
      const x = ((index % 3) + 0.5) * (width / 3);
      const y = (index < 3 ? 0.32 : 0.7) * height;
      const cuts = [-0.5, 0, 0.5].map(
        (offset) =>
          `<path d="M${x + size * offset} ${y - size * 0.45}l${size * 0.2} ${size * 0.9}" stroke="${hsl(38, 70, 78)}" stroke-width="${size / 10}"/>`,
      );
      return `<ellipse cx="${x}" cy="${y + size * 0.15}" rx="${size * 1.25}" ry="${size}" fill="${hsl(25, 40, 18, 0.5)}"/><ellipse cx="${x}" cy="${y}" rx="${size * 1.2}" ry="${size * 0.9}" fill="${hsl(26 + random() * 8, 55, 34 + random() * 10)}"/>${cuts.join("")}`;
    });
    return [sky(canvas, [hsl(34, 40, 72), hsl(28, 42, 52)]), ...loaves].join("");
  },
  pots(canvas) {
    const { width, height, hue, random } = canvas;
    const shelves = [0.36, 0.66, 0.96].map((level) => {
      const pots = Array.from({ length: 5 }, (_, index) => {
        const x = (index + 0.5) * (width / 5);
        const tall = height * (0.09 + random() * 0.1);
        const wide = width * (0.05 + random() * 0.03);
        const y = level * height;
        const body = hsl(hue + random() * 60 - 20, 35, 35 + random() * 40);
        return `<path d="M${x - wide * 0.6} ${y}Q${x - wide * 1.4} ${y - tall * 0.7} ${x - wide} ${y - tall}H${x + wide}Q${x + wide * 1.4} ${y - tall * 0.7} ${x + wide * 0.6} ${y}Z" fill="${body}"/><ellipse cx="${x}" cy="${y - tall}" rx="${wide}" ry="${wide / 5}" fill="${hsl(30, 20, 20)}"/>`;
      });
      return `${pots.join("")}<rect y="${level * height}" width="${width}" height="${height * 0.025}" fill="${hsl(28, 35, 30)}"/>`;
    });
    return [sky(canvas, [hsl(40, 30, 90), hsl(36, 28, 78)]), ...shelves].join("");
  },
  tiles(canvas) {
    const { width, height, hue, random } = canvas;
    const size = Math.max(width, height) / 10;
    const tiles: string[] = [sky(canvas, [hsl(hue, 20, 92), hsl(hue, 20, 86)])];
    for (let y = 0; y < height; y += size) {
      for (let x = 0; x < width; x += size) {
        const colour = hsl(random() > 0.3 ? hue : hue - 160, 50, 40 + random() * 30);
        const corner =
          random() > 0.5
            ? `M${x} ${y}h${size}a${size} ${size} 0 0 1 ${-size} ${size}z`
            : `M${x + size} ${y + size}h${-size}a${size} ${size} 0 0 1 ${size} ${-size}z`;
        tiles.push(`<path d="${corner}" fill="${colour}"/>`);
      }
    }
    return tiles.join("");
  },
  town(canvas) {
    const { width, height, random } = canvas;
    const houses: string[] = [sky(canvas, [hsl(200, 50, 80), hsl(35, 60, 90)])];
    for (let row = 0; row < 4; row++) {
      const base = (0.5 + row * 0.17) * height;
      for (let x = -width * 0.05; x < width; ) {
        const wide = width * (0.09 + random() * 0.08);
        const tall = height * (0.14 + random() * 0.14);
        houses.push(
          `<rect x="${x}" y="${base - tall}" width="${wide}" height="${height}" fill="${hsl(30 + random() * 16, 38, 84 - row * 11)}"/>`,
        );
        for (let window = 0; window < 3; window++) {
          houses.push(
            `<rect x="${x + wide * (0.16 + window * 0.26)}" y="${base - tall * 0.75}" width="${wide * 0.14}" height="${tall * 0.3}" rx="${wide * 0.07}" fill="${hsl(205, 35, 38)}"/>`,
          );
        }
        x += wide;
      }
    }
    return houses.join("");
  },
  bird(canvas) {
    const { hue, random } = canvas;
    return [
      sky(canvas, [hsl(hue, 30, 94), hsl(hue, 26, 82)]),
      bird(canvas, 0.3 + random() * 0.4, 0.55, 0.3, hsl(210, 12, 26)),
      ridge(canvas, 0.86, 0.02, hsl(hue, 20, 56)),
    ].join("");
  },
};

function bird(canvas: Canvas, x: number, y: number, size: number, fill: string): string {
  const unit = Math.min(canvas.width, canvas.height) * size;
  const left = x * canvas.width;
  const top = y * canvas.height;
  return `<g transform="translate(${left} ${top}) scale(${unit / 100})"><path d="M-110 40L-20-20Q0-90 50-90Q90-90 92-55Q96 60 0 70Q-60 74-110 40Z" fill="${fill}"/><path d="M-10-5Q60-60 84-30Q80 56 10 62Q-20 40-10-5Z" fill="#fff"/><path d="M88-66l46 12-44 12z" fill="#e8930c"/><circle cx="62" cy="-62" r="7" fill="#fff"/><circle cx="63" cy="-62" r="4" fill="#111"/><path d="M0 68v50m30-52v50" stroke="#e8930c" stroke-width="7"/></g>`;
}

function face(canvas: Canvas): string {
  const { hue, random } = canvas;
  const skin = hsl(24 + random() * 8, 48, 38 + random() * 42);
  const hair = hsl(20 + random() * 25, 40, 12 + random() * 35);
  const hairLength = 34 + random() * 46;
  return `<g transform="scale(4)"><path d="M18 100Q20 70 50 70T82 100Z" fill="${hsl(hue + 40, 50, 40)}"/><path d="M23 34Q22 13 50 13T77 34V${hairLength}H23Z" fill="${hair}"/><rect x="42" y="60" width="16" height="18" rx="7" fill="${skin}"/><ellipse cx="50" cy="46" rx="20" ry="24" fill="${skin}"/><path d="M29 42Q34 20 52 22T71 42Q62 30 50 31T29 42Z" fill="${hair}"/><circle cx="42" cy="47" r="2.2" fill="#222"/><circle cx="58" cy="47" r="2.2" fill="#222"/><path d="M43 57q7 6 14 0" stroke="#222" stroke-width="1.8" fill="none" stroke-linecap="round"/></g>`;
}

const AVATARS: Record<Look["shape"], (canvas: Canvas) => string> = {
  face,
  bird: (canvas) => bird(canvas, 0.46, 0.54, 0.29, hsl(canvas.hue, 45, 24)),
  hills: (canvas) =>
    ridge(canvas, 0.55, 0.2, hsl(canvas.hue, 40, 45)) + ridge(canvas, 0.75, 0.2, hsl(canvas.hue, 45, 28)),
  boat: () =>
    `<path d="M70 235H330L290 300H110Z" fill="#fff"/><path d="M120 225V170H270V225M160 160V120H225V160" fill="none" stroke="#fff" stroke-width="20"/><path d="M40 330q40-26 80 0t80 0 80 0 80 0" stroke="#fff" stroke-width="12" fill="none" opacity=".7"/>`,
  tag: ({ hue }) =>
    `<path d="M90 90H210L320 200 200 320 90 210Z" fill="#fff" stroke="#fff" stroke-width="16" stroke-linejoin="round"/><circle cx="142" cy="142" r="18" fill="${hsl(hue, 50, 45)}"/>`,
  letter: ({ hue }) =>
    `<g fill="none" stroke="#fff" stroke-width="34" stroke-linecap="round" stroke-linejoin="round"><path d="M130 110V290M130 215L265 110M178 180L270 290"/></g><circle cx="315" cy="290" r="18" fill="${hsl(hue + 180, 80, 75)}"/>`,
  dog: () =>
    `<g transform="scale(4)"><path d="M20 100Q22 74 50 74T80 100Z" fill="#b9783a"/><ellipse cx="50" cy="50" rx="25" ry="27" fill="#c98b4b"/><path d="M27 32Q12 34 16 64Q28 66 32 44ZM73 32Q88 34 84 64Q72 66 68 44Z" fill="#7a4a20"/><ellipse cx="50" cy="62" rx="13" ry="11" fill="#f3dfc4"/><ellipse cx="50" cy="56" rx="5" ry="4" fill="#222"/><circle cx="40" cy="44" r="3" fill="#222"/><circle cx="60" cy="44" r="3" fill="#222"/><path d="M46 66q4 12 8 0z" fill="#e86a7a"/></g>`,
  moon: ({ hue }) =>
    `<circle cx="200" cy="200" r="110" fill="${hsl(48, 75, 88)}"/><circle cx="250" cy="170" r="95" fill="${hsl(hue, 45, 42)}"/><circle cx="300" cy="110" r="7" fill="#fff"/><circle cx="90" cy="90" r="5" fill="#fff"/><circle cx="320" cy="280" r="5" fill="#fff"/>`,
  cup: () =>
    `<path d="M110 150H270V230Q270 300 190 300T110 230Z" fill="#fff"/><path d="M270 175q55 0 50 40t-60 40" fill="none" stroke="#fff" stroke-width="18"/><path d="M160 120q-14-22 0-44t0-40M215 120q-14-22 0-44t0-40" fill="none" stroke="#fff" stroke-width="9" stroke-linecap="round" opacity=".7"/>`,
};

function render(width: number, height: number, content: string): Promise<Buffer> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`;
  return sharp(Buffer.from(svg)).jpeg({ quality: 78 }).toBuffer();
}

/** Draws a scene; `seed` decides its colours and details. */
export function drawScene(
  scene: Scene,
  width: number,
  height: number,
  seed: string,
  hue?: number,
): Promise<Buffer> {
  const random = createRandom(seed);
  return render(width, height, SCENES[scene]({ width, height, random, hue: hue ?? 190 + random() * 60 }));
}

/** What an avatar shows, without its background, on a field of 400 by 400. */
export function drawAvatarShape({ hue, shape }: Look, seed: string): string {
  return AVATARS[shape]({ width: 400, height: 400, hue, random: createRandom(seed) });
}

export function drawAvatar(look: Look, seed: string): Promise<Buffer> {
  const canvas: Canvas = { width: 400, height: 400, hue: look.hue, random: createRandom(seed) };
  const background = sky(canvas, [hsl(look.hue, 55, 64), hsl(look.hue, 45, 42)]);
  return render(400, 400, background + drawAvatarShape(look, seed));
}
