import type { Scene } from "../../shared/pictures.ts";

export interface Picture {
  scene: Scene;
  width: number;
  height: number;
  alt: string;
}

export interface LinkCard {
  url: string;
  title: string;
  description: string;
  picture?: Picture["scene"];
}

/** What a post has beside its text. */
export interface Extras {
  /** Names the post for others that quote, pin, list or label it. */
  id?: string;
  pictures?: Picture[];
  link?: LinkCard;
  video?: { alt: string; width: number; height: number };
  /** The id of a post, or "feed:…", "list:…", "pack:…". */
  quotes?: string;
  langs?: string[];
  /** Warnings by the author. */
  selfLabels?: string[];
  /** Warnings by the network's moderation. */
  labels?: string[];
  /** Written, answered and then deleted by its author. */
  isDeleted?: boolean;
  repliesFrom?: "mentioned" | "following" | "nobody";
  hiddenReplies?: string[];
  isQuotingOff?: boolean;
  /** How many people like it; without it a few. */
  likes?: number;
  repostedBy?: string;
}

export interface SeedPost extends Extras {
  by: string;
  text: string;
  /** Minutes before the network was filled; an answer without it follows some minutes after its parent. */
  minutesAgo?: number;
  replies: SeedPost[];
}

const UNIT_MINUTES = { m: 1, h: 60, d: 1440 };

/** Reads an age such as "3d 4h". */
function readMinutes(age: string): number {
  let minutes = 0;
  for (const [, amount, unit] of age.matchAll(/(\d+)([mhd])/g)) {
    minutes += Number(amount) * UNIT_MINUTES[unit as keyof typeof UNIT_MINUTES];
  }
  return minutes;
}

export function post(
  by: string,
  age: string,
  text: string,
  extras: Extras = {},
  ...replies: SeedPost[]
): SeedPost {
  return { by, text, minutesAgo: readMinutes(age), ...extras, replies };
}

export function reply(by: string, text: string, ...rest: (Extras | SeedPost)[]): SeedPost {
  const replies = rest.filter((each): each is SeedPost => "by" in each);
  const extras = rest.filter((each) => !("by" in each));
  return { by, text, ...Object.assign({}, ...extras), replies };
}
