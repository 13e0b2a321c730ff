/*
 * Derives the frame colours of a news card from the average colour of its picture's blurhash. The
 * average is moved to one common lightness, so dark and bright pictures give accents of similar
 * strength, and the result is handed out as CSS variables, solid and at 40 percent opacity.
 */
import { getBlurHashAverageColor } from "fast-blurhash";
import { attempt } from "../../../core/util/attempt.ts";

type Triple = readonly [number, number, number];

/**
 * On Oklab's scale, where 0 is black and 1 is white.
 */
const LIGHTNESS = 0.6;

const toLinear = (value: number) => {
  // Undoes the sRGB curve, because the matrices below hold only for linear light. Bytes from 0 to
  // 255 become shares from 0 to 1.
  const share = value / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
};
const fromLinear = (value: number) => {
  const share = value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055;
  // A colour with a new lightness can fall outside what sRGB can show, so shares below 0 become 0
  // and those above 1 become 255.
  return Math.round(Math.min(1, Math.max(0, share)) * 255);
};

/** Gives a colour another lightness, and keeps its hue as the eye sees it (Oklab). */
export function relight([red, green, blue]: Triple, lightness = LIGHTNESS): Triple {
  const [r, g, b] = [toLinear(red), toLinear(green), toLinear(blue)];
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  // The old lightness isn't computed, since the new one replaces it; only the two colour axes are
  // carried over.
  const greenRed = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const blueYellow = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  // The way back: cubing undoes the cube roots. For a grey both axes are about 0, so at 0.6 all
  // three values are 0.216, and each grey, black and white included, ends as 128, 128, 128.
  const long = (lightness + 0.3963377774 * greenRed + 0.2158037573 * blueYellow) ** 3;
  const middle = (lightness - 0.1055613458 * greenRed - 0.0638541728 * blueYellow) ** 3;
  const short = (lightness - 0.0894841775 * greenRed - 1.291485548 * blueYellow) ** 3;
  return [
    fromLinear(4.0767416621 * long - 3.3077115913 * middle + 0.2309699292 * short),
    fromLinear(-1.2684380046 * long + 2.6097574011 * middle - 0.3413193965 * short),
    fromLinear(-0.0041960863 * long - 0.7034186147 * middle + 1.707614701 * short),
  ];
}

/** The colours that frame a piece of news, after its picture. */
export function getAccentColors(blurhash: string | null | undefined): Record<string, string> | undefined {
  // A blurhash that can't be read is treated like a missing one, and the card keeps the colours of
  // its stylesheet.
  const average = blurhash ? attempt(() => getBlurHashAverageColor(blurhash)) : undefined;
  if (!average) return undefined;
  const color = relight(average).join(",");
  return { "--accent-color": `rgb(${color})`, "--accent-alpha-color": `rgba(${color}, 0.4)` };
}
