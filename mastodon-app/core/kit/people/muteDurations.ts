import { type Message, msg } from "../../i18n/t.ts";
import { formatUnit } from "../numbers.ts";

/** Seconds; 0 has no end. */
export const MUTE_DURATIONS = [300, 1800, 3600, 21_600, 86_400, 259_200, 604_800, 2_592_000, 0] as const;

export type MuteDuration = (typeof MUTE_DURATIONS)[number];

/** A text to translate, or a function that writes it in the interface language. */
export const MUTE_DURATIONS_LABELS: Record<MuteDuration, Message | (() => string)> = {
  300: formatUnit(5, "minute"),
  1800: formatUnit(30, "minute"),
  3600: formatUnit(1, "hour"),
  21600: formatUnit(6, "hour"),
  86400: formatUnit(1, "day"),
  259200: formatUnit(3, "day"),
  604800: formatUnit(1, "week"),
  2592000: formatUnit(30, "day"),
  0: msg("Forever"),
};
