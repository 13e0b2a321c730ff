import type { BrowserContext, Page } from "playwright-core";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { type Bench, type Measure, median, slowDown, timeUntil } from "../../tools/bench/bench.ts";

const ROUNDS = 5;
const SLOW_ROUNDS = 3;
const NOTE = ".note-list .list-entry";
/** A document of the client's own site without any script, so that bare pages read the same database. */
const BARE_PATH = "/version.json";
/** Milliseconds that a relay takes to answer on a slow line; browsers slow down requests, but no sockets. */
const SLOW_RELAY_MS = 150;

/** What a page asks one relay. */
type Question = [url: string, filter: object];

/** What the client asked relays about notes of those whom the user follows. */
async function readQuestions(controls: RelayControl[]): Promise<Question[]> {
  const lists = await Promise.all(
    controls.map(async (relay) => {
      const requests = (await relay.seen()).filter(({ message }) => message[0] === "REQ");
      const filters = requests.flatMap(({ message }) => message.slice(2).map(Object));
      // Before the whole feed the client asks for its newest notes alone.
      const feed = filters.findLast(({ kinds, authors }) => kinds?.includes(1) && authors);
      return feed ? [[relay.url, feed] satisfies Question] : [];
    }),
  );
  return lists.flat();
}

/** Asks all relays at once, and writes what is there when half of them have answered, as the client does. */
async function askRelays(page: Page, questions: Question[]): Promise<void> {
  await page.addInitScript((asked) => {
    const notes: { content: string; created_at: number }[] = [];
    let answerCount = 0;
    for (const [url, filter] of asked) {
      const socket = new WebSocket(url);
      socket.onopen = () => socket.send(JSON.stringify(["REQ", "notes", filter]));
      socket.onmessage = ({ data }) => {
        const [type, , note] = JSON.parse(data);
        if (type === "EVENT") notes.push(note);
        if (type !== "EOSE" || ++answerCount !== Math.floor(asked.length / 2)) return;
        notes.sort((a, b) => b.created_at - a.created_at);
        for (const { content } of notes.slice(0, 10)) {
          document.body.append(Object.assign(document.createElement("p"), { textContent: content }));
        }
      };
    }
  }, questions);
}

/** Writes the newest notes of the client's database as plain text. */
async function readDatabase(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const opening = indexedDB.open("corvane");
    opening.onsuccess = () => {
      const index = opening.result.transaction("events").objectStore("events").index("createdAtIndex");
      const day = Date.now() / 1000 - 24 * 60 * 60;
      const reading = index.getAll(IDBKeyRange.lowerBound(day));
      reading.onsuccess = () => {
        for (const { event } of reading.result.slice(-10).reverse()) {
          document.body.append(Object.assign(document.createElement("p"), { textContent: event.content }));
        }
      };
    };
  });
}

interface Times {
  client: number[];
  bare: number[];
}

const createTimes = (): Times => ({ client: [], bare: [] });
const toMeasure = (name: string, { client, bare }: Times): Measure => ({
  name,
  client: median(client),
  bare: median(bare),
  unit: "ms",
});

/** Time until the first note of those whom the user follows, at the first visit and at the next one. */
export async function measureFirstNotes(
  { running, openContext }: Bench<NostrNetwork>,
  { isSlow = false } = {},
): Promise<Measure[]> {
  const { down: _down, ...relays } = running.urls.relays;
  const controls = Object.values(relays).map((url) => new RelayControl(url));
  const openPage = async (context: BrowserContext) => {
    const page = await context.newPage();
    if (isSlow) await slowDown(await context.newCDPSession(page));
    return page;
  };
  if (isSlow) await Promise.all(controls.map((relay) => relay.behave({ delayMs: SLOW_RELAY_MS })));

  const empty = createTimes();
  const warm = createTimes();
  try {
    for (let round = 0; round < (isSlow ? SLOW_ROUNDS : ROUNDS); round++) {
      await readQuestions(controls);
      const context = await openContext();
      const first = await openPage(context);
      empty.client.push(await timeUntil(first, "/", NOTE));
      // The rest of the feed comes after its first notes, and is stored behind the scenes; so is the screen itself.
      await first.waitForFunction(() => localStorage.getItem("lastScreen")?.startsWith("{"));
      const questions = await readQuestions(controls);
      await first.close();
      const next = await openPage(context);
      warm.client.push(await timeUntil(next, "/", NOTE));
      await next.close();

      const reading = await openPage(context);
      await readDatabase(reading);
      warm.bare.push(await timeUntil(reading, BARE_PATH, "p"));
      await context.close();
      const bareContext = await openContext();
      const asking = await openPage(bareContext);
      await askRelays(asking, questions);
      empty.bare.push(await timeUntil(asking, BARE_PATH, "p"));
      await bareContext.close();
    }
  } finally {
    if (isSlow) await Promise.all(controls.map((relay) => relay.reset()));
  }
  return isSlow
    ? [toMeasure("first visit on a slow line", empty), toMeasure("next visit on a slow line", warm)]
    : [toMeasure("first note, nothing stored", empty), toMeasure("first note from the database", warm)];
}
