/** A drawn picture. */
export interface Picture {
  scene: "sea" | "hills" | "night" | "bread" | "pots" | "tiles" | "town" | "bird";
  width: number;
  height: number;
  alt?: string;
  /** The only media server that still has it, though its address names the first one. */
  movedTo?: string;
}

export interface NoteOptions {
  /** The name by which other notes, lists and tests know this one. */
  id?: string;
  pictures?: Picture[];
  /** The note comes with the practice film. */
  hasFilm?: boolean;
  /** So many people like it. */
  likes?: number;
  /** What others react with, such as "☀️ ☀️ :kettle:". */
  reactions?: string;
  /** Who pays how many sats, and says what: "teo 2100 for the kettle". */
  zaps?: string[];
  /** Names of people, newest last. */
  repostedBy?: string;
  /** The id of the note that is quoted below the text. */
  quotes?: string;
  /** The note hides behind this warning. */
  warning?: string;
  /** The name of the only relay that has it. */
  onlyOn?: string;
  /** Its author has taken it back since. */
  isDeleted?: boolean;
  /** A time in this form ago it expired; with "+" it has yet to. */
  expires?: string;
}

export interface SeedNote extends NoteOptions {
  author: string;
  text: string;
  /** Replies without a time of their own come some minutes after what they answer. */
  minutesAgo?: number;
  replies: SeedNote[];
}

const MINUTES = { m: 1, h: 60, d: 1440 };

/** Minutes of a time such as "1d 3h 20m". */
export function toMinutes(time: string): number {
  return time.split(" ").reduce((sum, part) => {
    const unit = MINUTES[part.at(-1) as keyof typeof MINUTES];
    if (!unit) throw new Error(`No time: ${time}`);
    return sum + Number(part.slice(0, -1)) * unit;
  }, 0);
}

type Rest = [NoteOptions, ...SeedNote[]] | SeedNote[];

function create(author: string, text: string, rest: Rest): SeedNote {
  const [first, ...others] = rest;
  if (first === undefined) return { author, text, replies: [] };
  if ("replies" in first) return { author, text, replies: [first, ...(others as SeedNote[])] };
  return { author, text, ...first, replies: others as SeedNote[] };
}

export function note(author: string, ago: string, text: string, ...rest: Rest): SeedNote {
  return { ...create(author, text, rest), minutesAgo: toMinutes(ago) };
}

export const reply = (author: string, text: string, ...rest: Rest): SeedNote => create(author, text, rest);
