/*
 * Runs createItems, createNewItems and addStoredEvents on small made-up timelines and compares the
 * outcome by short names. One map, shared by all tests here, ties each name to an id: the builders
 * fill it through toId, and nameOf reads it backwards to make results legible. Times are small
 * numbers, and lists are written newest first, as the code under test expects.
 */
import { Repost, ShortTextNote } from "nostr-tools/kinds";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { addStoredEvents, createItems, createNewItems, type NoteRules } from "./noteItems.ts";

const RULES: NoteRules = { isHidden: () => false, hideReplies: false, areAlgoRelays: false };
const ids = new Map<string, string>();

/** Events of the list are written as "author id": their ids must look real where one is embedded in another. */
function toId(name: string): string {
  // A name keeps its first id, so a repost can point to a note that is created later.
  const id = ids.get(name) ?? String(ids.size + 1).padStart(64, "0");
  ids.set(name, id);
  return id;
}
const create = (pubkey: string, name: string, created_at: number) =>
  createFakeEvent({ pubkey, id: toId(name), created_at, kind: ShortTextNote });
const repost = (pubkey: string, name: string, created_at: number, noteName?: string, content = "") => ({
  ...create(pubkey, name, created_at),
  kind: Repost,
  tags: noteName ? [["e", toId(noteName)]] : [],
  content,
});
/**
 * The copy gets the id of its name, so it matches an "e" tag made from that name although author
 * and time differ.
 */
const embed = (name: string, kind = ShortTextNote) =>
  JSON.stringify({ ...create("a".repeat(64), name, 1), kind, sig: "b".repeat(128) });
const nameOf = (id: string) => [...ids].find(([, known]) => known === id)?.[0];

async function list(events: Parameters<typeof createItems>[0], rules: Partial<NoteRules> = {}) {
  const items = await createItems(events, { ...RULES, ...rules });
  return items.map(({ event, reposters }) => [nameOf(event.id), ...reposters].join(" "));
}

test("a note and its reposts are one entry, where it came up last", async () => {
  const reposts = [repost("ann", "r3", 9, "n"), repost("ben", "r2", 8, "n"), repost("ann", "r1", 7, "n")];
  const note = create("cid", "n", 5);
  // The entry opened by r3 takes in r2, r1 and n; ann's second repost adds no second name.
  expect(await list([...reposts, create("dan", "x", 6), note])).toEqual(["r3 ann ben", "x"]);
  // Clocks differ: the note itself may come first.
  expect(await list([{ ...note, created_at: 10 }, ...reposts])).toEqual(["n ann ben"]);
});

// The note n follows each repost: it vanishes where the repost took its key, and stands where the
// repost was dropped or kept under its own id.
test.each([
  ["nothing but a name", repost("eve", "r", 9, "n"), ["r eve"]],
  ["the note that it names", repost("eve", "r", 9, "n", embed("n")), ["r eve"]],
  ["another note than it names", repost("eve", "r", 9, "n", embed("other")), ["r eve", "n"]],
  ["the note, without a name", repost("eve", "r", 9, undefined, embed("n")), ["r eve"]],
  ["a repost", repost("eve", "r", 9, undefined, embed("deep", Repost)), ["n"]],
  ["no event", repost("eve", "r", 9, undefined, "look at this"), ["n"]],
])("a repost that holds %s", async (_, event, expected) => {
  expect(await list([event, create("ann", "n", 5)])).toEqual(expected);
});

test("who is not trusted takes no note's place by passing it on", async () => {
  const events = [repost("spam", "r2", 9, "n"), repost("ben", "r1", 8, "m"), create("ann", "n", 5)];
  const isDistrusted = async (pubkey: string) => pubkey === "spam";
  // Without r2 nothing claims the key of n, so the note keeps its own entry.
  expect(await list(events, { isDistrusted })).toEqual(["r1 ben", "n"]);
  const newItems = await createNewItems(events, { ...RULES, isDistrusted });
  expect(newItems.map(({ id }) => nameOf(id))).toEqual(["r1", "n"]);
});

test("stored notes join only where they reach into what the relays have sent", () => {
  const events = [create("ann", "new", 20), create("ann", "old", 10)];
  const older = [create("ann", "older", 5)];
  // The newest stored note, 5, is older than 10, so nothing is merged; below, 15 lies above 10 and
  // brings 5 along.
  expect(addStoredEvents(events, older)).toEqual(events);
  expect(addStoredEvents([], older)).toEqual(older);
  const both = [create("ann", "between", 15), ...older];
  expect(addStoredEvents(events, both).map(({ created_at }) => created_at)).toEqual([20, 15, 10, 5]);
});
