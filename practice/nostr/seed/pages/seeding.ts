import type { Event } from "nostr-tools/core";
import type { SeedMedia } from "../media.ts";
import type { NoteWriter } from "../notes.ts";
import type { SeedNote } from "../types.ts";
import type { Draft, SeedWriter } from "../writer.ts";

/** What the families of events are written with. */
export interface Seeding {
  writer: SeedWriter;
  notes: NoteWriter;
  media: SeedMedia;
}

/** Writes an event and what people have answered to it since; the id is the name by which others find it. */
export function publish(
  { writer, notes }: Seeding,
  author: string,
  draft: Draft & { id?: string },
  response: Partial<SeedNote> = {},
): Event {
  const event = writer.write(author, draft);
  if (draft.id) notes.byId.set(draft.id, event);
  notes.respond(event, response, draft.minutesAgo);
  return event;
}

/** The tags "e" or "a" that name an event, with a relay that has it. */
export function refer({ writer, notes }: Seeding, id: string, ...rest: string[]): string[] {
  const event = notes.find(id);
  const address = writer.getAddress(event);
  const hint = writer.getRelayHint(writer.getName(event.pubkey));
  return address ? ["a", address, hint, ...rest] : ["e", event.id, hint, ...rest];
}

/** "p" tags of several people. */
export function namePeople({ writer }: Seeding, names: string, ...role: string[]): string[][] {
  return names.split(" ").map((name) => ["p", writer.getPubkey(name), writer.getRelayHint(name), ...role]);
}
