/*
 * Derives colours from a picture's blurhash and writes them as CSS. The average colour goes from
 * sRGB to Oklch, where lightness can be set while the hue stays, and then back again. A gradient
 * can then show one band for each picture; a picture without a usable blurhash gets a transparent
 * band, so that the others keep their places.
 */
import { getBlurHashAverageColor } from "fast-blurhash";
import { attempt } from "../../core/util/attempt.ts";

/** Red, green and blue, up to 255 */
export type Rgb = readonly [number, number, number];

/** Colours that go with a picture: a pale and a deep one of its hue, and the hue as it is */
export interface ColorSet {
  light: Rgb;
  dark: Rgb;
  default: Rgb;
}

/**
 * Undoes the sRGB curve, from 0 to 255 into linear light from 0 to 1, which the sums in toOklch
 * need. Values up to 10 take the straight part.
 */
const toLinear = (value: number) =>
  value / 255 <= 0.04045 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4;
/**
 * Clips first, because an Oklch colour may lie outside what sRGB can show; the result stays a
 * whole number from 0 to 255.
 */
const fromLinear = (value: number) => {
  const clipped = Math.min(Math.max(value, 0), 1);
  return Math.round(255 * (clipped <= 0.0031308 ? clipped * 12.92 : 1.055 * clipped ** (1 / 2.4) - 0.055));
};

interface Oklch {
  lightness: number;
  chroma: number;
  /** In radians */
  hue: number;
}

/**
 * A grey has a chroma near 0, and its hue then says next to nothing.
 */
export function toOklch(color: Rgb): Oklch {
  const [red, green, blue] = [toLinear(color[0]), toLinear(color[1]), toLinear(color[2])];
  const long = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
  const middle = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
  const short = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
  const a = 1.9779984951 * long - 2.428592205 * middle + 0.4505937099 * short;
  const b = 0.0259040371 * long + 0.7827717662 * middle - 0.808675766 * short;
  return {
    lightness: 0.2104542553 * long + 0.793617785 * middle - 0.0040720468 * short,
    chroma: Math.hypot(a, b),
    hue: Math.atan2(b, a),
  };
}

export function fromOklch({ lightness, chroma, hue }: Oklch): Rgb {
  const [a, b] = [chroma * Math.cos(hue), chroma * Math.sin(hue)];
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const middle = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    fromLinear(4.0767416621 * long - 3.3077115913 * middle + 0.2309699292 * short),
    fromLinear(-1.2684380046 * long + 2.6097574011 * middle - 0.3413193965 * short),
    fromLinear(-0.0041960863 * long - 0.7034186147 * middle + 1.707614701 * short),
  ];
}

/** Nothing without a blurhash, or for a broken one. */
export function getColorSet(blurhash: string | null | undefined): ColorSet | undefined {
  const average = blurhash && attempt(() => getBlurHashAverageColor(blurhash));
  if (!average) return undefined;
  const [red = 0, green = 0, blue = 0] = average;
  // The average's own lightness is dropped: the pale and the deep colour take only its hue, the
  // default one its chroma too.
  const { chroma, hue } = toOklch([red, green, blue]);
  return {
    light: fromOklch({ lightness: 0.95, chroma: 0.01, hue }),
    dark: fromOklch({ lightness: 0.35, chroma: 0.01, hue }),
    default: fromOklch({ lightness: 0.6, chroma, hue }),
  };
}

export const toCss = (color: Rgb, alpha = 1): string =>
  alpha === 1 ? `rgb(${color.join(", ")})` : `rgba(${[...color, alpha].join(", ")})`;

const BAND_GAP = 5;

/** A band of its colour behind each picture, as stops of a gradient from the first to the last */
export function createGradientStops(
  sets: readonly (ColorSet | undefined)[],
  shade: "light" | "dark",
): string {
  const width = 100 / sets.length;
  return sets
    .flatMap((set, index) => {
      const color = set ? toCss(set[shade]) : "transparent";
      // Two stops of one colour keep a band flat, and neighbours blend in the gap. Two pictures
      // give bands from 5% to 45% and from 55% to 95%.
      return [`${color} ${index * width + BAND_GAP}%`, `${color} ${(index + 1) * width - BAND_GAP}%`];
    })
    .join(", ");
}
