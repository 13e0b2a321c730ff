/*
 * Turns parsed talks into posts in the world: the night thread hangs under an existing post, while
 * small talk starts threads of its own. Both exported functions hand createTalk one rule for who
 * speaks and one for the time in milliseconds. It walks the lines in order, because a reply needs
 * the post that it answers to exist already.
 */
import { createPost } from "../posting.ts";
import type { Actor, Post } from "../types.ts";
import type { World } from "../world.ts";
import { addressPeople } from "./createPosts.ts";
import { NIGHT, READERS } from "./nightThread.ts";
import { SMALL_TALK } from "./smallTalk.ts";
import type { Line } from "./talk.ts";

const HOUR = 3_600_000;

/** Writes a talk down, post by post; `getTime` gives the age in hours of the line at a place. */
function createTalk(
  world: World,
  actors: Map<string, Actor>,
  lines: readonly Line[],
  root: Post | undefined,
  choose: (line: Line, place: number, answered: Post | undefined) => Actor | undefined,
  getTimeMs: (place: number) => number,
): void {
  // Index n holds the post that a line of depth n answers. After depths 0, 1, 2, another line of
  // depth 1 answers branch[1], the post of depth 0.
  const branch: (Post | undefined)[] = [root];
  for (const [place, line] of lines.entries()) {
    const answered = branch[line.depth];
    const author = choose(line, place, answered);
    if (!author) throw new Error(`Nobody says "${line.text}"`);
    const other = answered && answered.author !== author.uri ? world.getActor(answered.author) : undefined;
    const post = createPost(world, {
      author: author.uri,
      text: other ? addressPeople(world, actors, author, `@${other.username} ${line.text}`) : line.text,
      language: guessLanguage(line.text),
      inReplyTo: answered?.uri ?? null,
      createdAtMs: getTimeMs(place),
      farFavourites: (place * 31) % (line.depth > 0 ? 9 : 60),
      farBoosts: line.depth > 0 ? 0 : (place * 17) % 14,
      isQuiet: true,
    });
    branch[line.depth + 1] = post;
    // Forgets the deeper posts of the branch just left, so that no later line can answer them.
    branch.length = line.depth + 2;
  }
}

const guessLanguage = (text: string): string => {
  if (/[\p{Script=Hiragana}\p{Script=Han}]/u.test(text)) return "ja";
  if (/ß|\b(der|und|ich|sein|heute)\b/i.test(text)) return "de";
  if (/[łśż]|\b(kawa|deszcz|kalosze)\b/i.test(text)) return "pl";
  return /\b(farol|faroles|esquina)\b/i.test(text) ? "es" : "en";
};

/** Readers ask, amara answers, and others join in. */
export function createNightThread(world: World, actors: Map<string, Actor>, root: Post): void {
  const readers = READERS.flatMap(([name]) => actors.get(name) ?? []);
  const amara = world.getActor(root.author);
  createTalk(
    world,
    actors,
    NIGHT,
    root,
    ({ by }, place, answered) => {
      if (by) return actors.get(by);
      const isAskedByOthers = answered !== undefined && answered.author !== amara.uri;
      // With all fourteen readers found, steps of 5 reach each of them before one repeats; place 2
      // gives index 10, lene.
      return isAskedByOthers ? amara : readers[(place * 5) % readers.length];
    },
    (place) => root.createdAtMs + (place + 1) * 4 * 60_000,
  );
}

/** People sleep between one and six, more or less. */
export function createSmallTalk(world: World, actors: Map<string, Actor>, nowMs: number): void {
  // In hours: place 0 is 238 hours old, and later lines approach 0.7, plus up to 4/9 of an hour of
  // scatter.
  const longest = 238;
  createTalk(
    world,
    actors,
    SMALL_TALK,
    undefined,
    ({ by = "" }) => actors.get(by),
    (place) =>
      nowMs - (longest - (place / SMALL_TALK.length) * (longest - 0.7) + ((place * 7) % 5) / 9) * HOUR,
  );
}
