import { createRandom } from "../../shared/random.ts";
import { note, type SeedNote } from "./types.ts";

const DAYS = 10;

const HOURS: Record<number, string> = {
  7: "Seven. The bakery was first, as always.",
  8: "Eight. Whoever is late now is late on purpose.",
  9: "Nine.",
  10: "Ten. Coffee is not my business, but it is time.",
  11: "Eleven. I have a good feeling about twelve.",
  12: "Twelve. Look up once, it costs nothing.",
  13: "One. My favourite: little work.",
  14: "Two.",
  15: "Three. The schoolchildren know this by heart.",
  16: "Four. In winter I call this evening.",
  17: "Five. Put it down, it will be there tomorrow.",
  18: "Six.",
  19: "Seven again. I try to say it differently.",
  20: "Eight. On Thursdays: gloves.",
  21: "Nine. Somebody still has a light on in Mill Street.",
  22: "Ten. I speak more softly from here on.",
};
const DIRECTIONS = ["N", "NE", "E", "SE", "S", "SW", "W", "NW"];
const SEAS = [
  "Sea calm.",
  "Small waves.",
  "Waves with opinions.",
  "Spray on the sensor.",
  "Gull on the sensor.",
];
const DEPARTURES = [
  "left on time. Nobody was surprised.",
  "left with eleven people and one cello.",
  "left four minutes late. We waited for Greta.",
  "left. The other boat waved.",
  "is full of cheese and quiet.",
  "left; a glove (right, blue) stayed.",
  "left in fog and arrived in conversation.",
];
const GOAT = [
  "up",
  "good view",
  "new tiles. loose",
  "saw everything",
  "ate a flag",
  "the chimney is warm",
  "bell again",
  "fine",
  "not coming down",
  "the soup people are back",
  "wind",
  "this one is mine now",
];

const pick = <T>(list: readonly T[], random: () => number): T | undefined =>
  list[Math.floor(random() * list.length)];

/** Accounts that post by themselves, all day long: they give the feeds their length. */
export function createBotNotes(nowMs: number): SeedNote[] {
  const random = createRandom("bots");
  const notes: SeedNote[] = [];
  const startOfHourMs = Math.floor(nowMs / 3_600_000) * 3_600_000;
  const add = (author: string, timeMs: number, text: string, likes: number) => {
    const minutesAgo = Math.round((nowMs - timeMs) / 60_000);
    if (minutesAgo > 0) notes.push(note(author, `${minutesAgo}m`, text, { likes }));
  };
  for (let hoursAgo = 0; hoursAgo < DAYS * 24; hoursAgo++) {
    const timeMs = startOfHourMs - hoursAgo * 3_600_000;
    const hour = new Date(timeMs).getUTCHours();
    const text = HOURS[hour];
    const likes = Math.floor(random() ** 3 * 6);
    if (text) add("clock", timeMs, text, likes);
    if (hour % 2 === 0) {
      const wind = Math.round(2 + random() * 11);
      const light = hour > 8 && hour < 16 ? "Light: day" : "Light: Juno's";
      const report = `Wind ${wind} m/s ${pick(DIRECTIONS, random)}, waves ${(wind * 0.11).toFixed(1)} m. ${pick(SEAS, random)} ${light}. #pierweather`;
      add("pier", timeMs + 240_000, report, Math.floor(likes / 2));
    }
    if (hour % 3 === 2) {
      const departure = `The ${String(hour).padStart(2, "0")}:40 ${pick(DEPARTURES, random)} #nightferry`;
      add("ferry", timeMs + 2_460_000, departure, likes);
    }
    if (random() < 0.25) add("goat", timeMs - random() * 3_000_000, pick(GOAT, random) ?? "up", likes * 2);
  }
  return notes;
}
