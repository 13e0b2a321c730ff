import type { Event } from "nostr-tools/core";
import type { Addresses } from "./addresses.ts";
import type { SeededFile } from "./media/files.ts";
import { createBotNotes } from "./seed/bots.ts";
import { machines } from "./seed/machines.ts";
import { SeedMedia } from "./seed/media.ts";
import { writeMessages } from "./seed/messages.ts";
import { SeedMoney } from "./seed/money.ts";
import { NoteWriter } from "./seed/notes.ts";
import { writeArticles, writeHighlights } from "./seed/pages/articles.ts";
import { writeGroups } from "./seed/pages/groups.ts";
import { writeLists, writeOpinions } from "./seed/pages/lists.ts";
import { pagePictures } from "./seed/pages/pagePictures.ts";
import { writePolls } from "./seed/pages/polls.ts";
import { writeFilmsAndSounds, writePictures } from "./seed/pages/showings.ts";
import { writeMuteList, writeProfiles } from "./seed/profiles.ts";
import { town } from "./seed/town.ts";
import type { SeedNote } from "./seed/types.ts";
import { contents, world } from "./seed/world.ts";
import { SeedWriter } from "./seed/writer.ts";

export interface Seed {
  eventsByRelay: Map<string, Event[]>;
  files: SeededFile[];
  /** The events that have a name in the seed. */
  named: Map<string, Event>;
}

const collectPictures = (notes: SeedNote[]): NonNullable<SeedNote["pictures"]> =>
  notes.flatMap((note) => [...(note.pictures ?? []), ...collectPictures(note.replies)]);

/** Ten days in the life of a small town, the same ones at every start, counted back from now. */
export async function createSeed(addresses: Addresses, folder: string, nowMs = Date.now()): Promise<Seed> {
  const notes = [...town, ...world, ...contents, ...machines, ...createBotNotes(nowMs)];
  const writer = new SeedWriter(addresses, nowMs);
  const pictures = [...collectPictures(notes), ...Object.values(pagePictures)];
  const media = await SeedMedia.create(addresses, writer.nowSeconds, pictures, folder);
  const noteWriter = new NoteWriter(writer, media, new SeedMoney(writer));
  writeProfiles(writer);
  writeMuteList(writer);
  noteWriter.writeAll(notes);
  const seeding = { writer, notes: noteWriter, media };
  writeArticles(seeding);
  writeHighlights(seeding);
  writePolls(seeding);
  writePictures(seeding);
  writeFilmsAndSounds(seeding);
  writeGroups(seeding);
  writeLists(seeding);
  writeOpinions(seeding);
  const arrow = media.files.find(({ type }) => type === "image/jpeg");
  const lockedFiles = arrow ? writeMessages(writer, arrow.bytes, media.getUrl) : [];
  return {
    eventsByRelay: writer.eventsByRelay,
    files: [...media.files, ...lockedFiles],
    named: noteWriter.byId,
  };
}
