import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import { expect, test } from "vitest";
import { createInvoice } from "../../../practice/nostr/lightning/invoice.ts";
import type { FetchEventsOptions } from "../../services/client/lookups/eventLookups.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { createPayer } from "../../services/events/testZapRequest.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { createStuffStatsService } from "./createStuffStatsService.ts";

const URL = "wss://relay.example/";
const ADA = "a".repeat(64);
const BEN = "b".repeat(64);
const ARTICLE = `30023:${ADA}:tea`;
const nowSeconds = () => Math.floor(Date.now() / 1000);

/** A relay that holds these events, and can fall silent, also for some questions alone. */
function startStats(events: NostrEvent[] = []) {
  const relay = {
    isSilent: (_: Filter[]): boolean => false,
    isChosen: true,
    events,
    questions: [] as Filter[][],
    lightningAddress: "",
    silentUrl: "",
  };
  const service = createStuffStatsService({
    client: {
      async fetchEvents(urls, filter, { onevent, onanswer }: FetchEventsOptions = {}) {
        const filters = [filter].flat();
        if (urls.includes(URL)) relay.questions.push(filters);
        if (relay.isSilent(filters)) return [];
        const found = relay.events.filter((event) => matchFilters(filters, event));
        for (const event of found) onevent?.(event);
        for (const url of urls) if (url !== relay.silentUrl) onanswer?.(url);
        return found;
      },
      fetchProfile: async (id) => ({ ...createBareProfile(id), lightningAddress: relay.lightningAddress }),
      fetchRelayList: async () => ({ read: [URL], write: [], originalRelays: [] }),
      getSeenEventRelayUrls: () => [],
      isChosenRelay: (url) => url === URL && relay.isChosen,
    },
    validateZapReceipt: async () => true,
  });
  return { relay, service };
}

let serial = 0;
const react = (tags: string[][], { content = "+", pubkey = BEN, created_at = 10, kind = 7 } = {}) => {
  serial += 1;
  return createFakeEvent({
    id: serial.toString(16).padStart(64, "0"),
    kind,
    content,
    pubkey,
    created_at,
    tags,
  });
};

test("each reaction and each reposter counts once, under what was meant", () => {
  const { service } = startStats();
  const like = react([
    ["e", "first"],
    ["e", "note"],
  ]);
  const emoji = ["emoji", "tea", "https://pictures.example/tea.png"];
  service.updateStuffStatsByEvents([
    like,
    like,
    react([["e", "note"]], { content: "-" }),
    react([["e", "note"]], { content: " " }),
    react([["e", "note"]], { content: ":unknown:" }),
    react([["e", "note"], emoji], { content: ":tea:" }),
    react(
      [
        ["e", "version"],
        ["a", ARTICLE],
      ],
      { content: "👍" },
    ),
    react([["e", "note"]], { kind: 6 }),
    react([["e", "note"]], { kind: 16 }),
  ]);
  const emojis = (key: string) => service.getStuffStats(key)?.likes?.map((entry) => entry.emoji);
  expect(emojis("note")).toEqual(["+", "-", "+", expect.objectContaining({ shortcode: "tea" })]);
  expect(emojis(ARTICLE)).toEqual(["👍"]);
  expect(service.getStuffStats("note")?.reposts).toHaveLength(1);
  expect(service.getStuffStats("version")).toBeUndefined();
});

test("a deleted reaction goes, also where relays still send it", () => {
  const { service } = startStats();
  const [slip, like] = [react([["e", "note"]]), react([["e", "note"]])];
  service.updateStuffStatsByEvents([slip, like]);
  service.forgetReaction(slip);
  service.updateStuffStatsByEvents([slip]);
  expect(service.getStuffStats("note")?.likes?.map(({ id }) => id)).toEqual([like.id]);
});

test("a zap counts once, whether its sender or a receipt tells of it", () => {
  const { service } = startStats();
  expect(service.addZap("ben", "note", "bill", 21)).toBe("note");
  expect(service.addZap("ben", "note", "bill", 21, "", 10, true, "receipt")).toBeUndefined();
  expect(service.getStuffStats("note")?.zaps).toHaveLength(1);
});

test("money for others doesn't count for a note, whatever the receipt names besides", async () => {
  const sharer = "c".repeat(64);
  const note = createFakeEvent({ pubkey: ADA, tags: [["zap", sharer]] });
  const pay = (payee: string, milliSats: number, otherTags: string[][] = []) => {
    const terms = { description: "", paymentHash: "00".repeat(32), createdAtSeconds: 1 };
    const tags = [
      ["p", payee],
      ["e", note.id],
    ];
    const bill = ["bolt11", createInvoice({ ...terms, milliSats })];
    return react([...otherTags, ...tags, bill, createPayer().describeZap("", tags)], { kind: 9735 });
  };
  const toBen = pay(BEN, 3000, [["p", ADA]]);
  const { relay, service } = startStats([pay(ADA, 1000), pay(sharer, 2000), toBen]);
  relay.lightningAddress = "ada@purse.example";
  // As a notification, before the note was on view.
  service.updateStuffStatsByEvents([toBen]);
  await expect.poll(() => service.getStuffStats(note.id)?.zaps).toHaveLength(1);
  await service.fetchStuffStats(note);
  expect(service.getStuffStats(note.id)?.zaps?.map(({ amount }) => amount)).toEqual([1, 2]);
});

test("silent relays leave nothing behind; later only news is asked for, by dates that can be right", async () => {
  const note = createFakeEvent({ pubkey: ADA });
  const ahead = react([["e", note.id]], { created_at: nowSeconds() + 90_000 });
  const { relay, service } = startStats([react([["e", note.id]]), ahead]);
  relay.isSilent = () => true;
  const silent = await service.fetchStuffStats(note);
  expect([silent.updatedAt, silent.isSilent]).toEqual([undefined, true]);
  relay.isSilent = () => false;
  const answered = await service.fetchStuffStats(note);
  expect([answered.likes?.length, answered.isSilent]).toEqual([2, false]);
  relay.events.push(react([["e", note.id]], { created_at: 11 }));
  expect((await service.fetchStuffStats(note)).likes).toHaveLength(3);
  expect(relay.questions.map(([filter]) => filter?.since)).toEqual([undefined, undefined, 10]);
});

test("while one relay is silent all is asked for again: it may have what is older", async () => {
  const note = createFakeEvent({ pubkey: ADA });
  const { relay, service } = startStats([react([["e", note.id]])]);
  relay.silentUrl = getDefaultRelayUrls().find((url) => url !== URL) ?? "";
  for (const silentUrl of [relay.silentUrl, "", ""]) {
    relay.silentUrl = silentUrl;
    await service.fetchStuffStats(note);
  }
  expect(relay.questions.map(([filter]) => filter?.since)).toEqual([undefined, undefined, 10]);
});

test("an author whose purse was not known before is asked for all zaps", async () => {
  const note = createFakeEvent({ pubkey: ADA });
  const { relay, service } = startStats([react([["e", note.id]])]);
  await service.fetchStuffStats(note);
  relay.lightningAddress = "ada@purse.example";
  await service.fetchStuffStats(note);
  const zapFilters = relay.questions.map((filters) => filters.filter(({ kinds }) => kinds?.includes(9735)));
  expect(zapFilters).toEqual([[], [{ "#e": [note.id], kinds: [9735], limit: 500 }]]);
});

test("the relays of a note's author aren't told who looks at it", async () => {
  const { relay, service } = startStats();
  relay.lightningAddress = "ada@purse.example";
  relay.isChosen = false;
  const note = createFakeEvent({ pubkey: ADA });
  await Promise.all([service.fetchStuffStats(note, BEN), service.fetchListedStats(note, BEN)]);
  expect(relay.questions).toHaveLength(2);
  expect(JSON.stringify(relay.questions)).not.toContain(BEN);
});

test("a relay that only knows the reader's own part leaves open what others have done", async () => {
  const note = createFakeEvent({ pubkey: ADA });
  const { relay, service } = startStats([react([["e", note.id]])]);
  relay.isSilent = ([filter]) => !filter?.authors;
  const stats = await service.fetchStuffStats(note, BEN);
  expect([stats.likes?.length, stats.updatedAt]).toEqual([1, undefined]);
});

test("the notes of a list share their questions, and each keeps its own dates", async () => {
  const notes = Array.from({ length: 12 }, (_, index) =>
    createFakeEvent({ id: `${index}`.repeat(32).padEnd(64, "f").slice(0, 64), pubkey: ADA }),
  );
  const { relay, service } = startStats(
    notes.map(({ id }, index) => react([["e", id]], { created_at: 20 + index })),
  );
  const fetchAll = () => Promise.all(notes.map((note) => service.fetchListedStats(note, "me")));
  expect(await fetchAll()).not.toContain(false);
  expect(notes.map(({ id }) => service.getStuffStats(id)?.likes?.length)).toEqual(notes.map(() => 1));
  const questionCount = relay.questions.length;
  expect(questionCount).toBeLessThan(notes.length / 2);
  relay.isSilent = () => true;
  expect(await fetchAll()).not.toContain(true);
  const dates = relay.questions
    .slice(questionCount)
    .flat()
    .map(({ since }) => since);
  expect(new Set(dates)).toEqual(new Set(notes.map((_, index) => 20 + index)));
});
