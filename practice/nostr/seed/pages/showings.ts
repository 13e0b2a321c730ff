/*
 * Publishes posts whose substance is a picture, a film or a sound. Each function has a local
 * helper that shapes the draft and passes it to publish, so every post can be found by its id and
 * gets its likes. The media tags come ready from media, and one film serves all four film posts.
 * The voice message must come before its answer, whose tags are built from the event that publish
 * returns.
 */
import type { Picture, SeedNote } from "../types.ts";
import { createCommentTags } from "./comments.ts";
import { pagePictures } from "./pagePictures.ts";
import { publish, type Seeding } from "./seeding.ts";

/** Posts that are pictures above all. */
export function writePictures(seeding: Seeding): void {
  const { notes, media } = seeding;
  const { street, wires, cloth } = pagePictures;
  const post = (
    author: string,
    id: string,
    title: string,
    text: string,
    pictures: Picture[],
    minutesAgo: number,
  ) => {
    const { content, tags } = notes.format(text);
    // One tag per picture, in the order given, between the title and the tags found in the text.
    const shown = pictures.map((picture) => media.getPicture(picture).tag);
    const draft = { id, kind: 20, content, tags: [["title", title], ...shown, ...tags], minutesAgo };
    publish(seeding, author, draft, { likes: 11 });
  };
  post(
    "petra",
    "pictures",
    "Mill Street, after",
    "It stopped raining exactly when I left. #film",
    [street, wires],
    310,
  );
  post("ivo", "kite", "Number 31", "Cloth from an old sail, string from an old argument.", [cloth], 2900);
}

/** Films of all four kinds, and a voice message with a voice that answers. */
export function writeFilmsAndSounds(seeding: Seeding): void {
  const { writer, media } = seeding;
  const { film, bells } = media;
  const write = (
    author: string,
    id: string,
    kind: number,
    content: string,
    tags: string[][],
    minutesAgo: number,
    response: Partial<SeedNote> = { likes: 6 },
  ) => publish(seeding, author, { id, kind, content, tags, minutesAgo }, response);
  // 400,000 seconds is about 4.6 days, earlier than both events that use it: the older, "jump", is
  // 5200 minutes or 312,000 seconds old. A first publication should not come after the event's own
  // date.
  const published = ["published_at", String(writer.nowSeconds - 400_000)];

  write("luc", "film", 22, "hold on", [["title", "Try 12 of 12"], film.tag], 130, { likes: 10 });
  write(
    "luc",
    "longFilm",
    21,
    "The whole afternoon in four seconds.",
    [["title", "Afternoon"], film.tag],
    3300,
  );
  // Kinds 34235 and 34236 are addressable and need a "d" tag; the two kinds above are not and do
  // without.
  const boat = [["d", "boat-nine"], ["title", "Boat nine, first water"], published, film.tag, ["t", "boats"]];
  write("teo", "boatFilm", 34235, "How boat nine learned to swim.", boat, 1100);
  write("goat", "jump", 34236, "jump", [["d", "jump"], ["title", "jump"], published, film.tag], 5200, {
    likes: 16,
  });
  const voice = write("marlow", "voice", 1222, bells.url, [bells.tag], 240, { likes: 9 });
  // The answer is to the first message directly, so the same event is both root and parent, and
  // capital and small tags name it alike.
  write(
    "lurdes",
    "voiceAnswer",
    1244,
    bells.url,
    [...createCommentTags(seeding, voice, voice), bells.tag],
    210,
  );
}
