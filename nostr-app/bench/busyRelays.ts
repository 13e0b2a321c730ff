/*
 * Measures how long slow frames take while fifty relays send thousands of events a second to one
 * page. It builds and serves a small page that uses the client's services, has it subscribe to the
 * relays, and watches its frames first in silence and then under load. All events are signed
 * before the page opens, so that signing takes no time from the sending. The watching starts
 * before the first burst and ends by the count of events the page has received.
 */
import { join } from "node:path";
import type { Event } from "nostr-tools/core";
import type { Page } from "playwright-core";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { createKey, finalizeEvent } from "../../practice/nostr/signing.ts";
import type { Bench, Measure } from "../../tools/bench/bench.ts";
import { buildViteSite } from "../../tools/build/viteSite.ts";
import { serveSite } from "../../tools/serve.ts";
import { client } from "../client.config.ts";
import { config } from "../services/config.ts";

const PAGE = "bench/busyRelays.html";
const RELAY_COUNT = 50;
/** Few enough for every relay, whatever it says of itself. */
const SUBSCRIPTIONS_EACH = 8;
const EVENTS_PER_SECOND = 5000;
const BURSTS_PER_SECOND = 5;
const SECONDS = 3;

/** Serves a page that follows relays through the client's own services, and does nothing else. */
async function withBusyPage<T>(
  { running }: Bench<NostrNetwork>,
  work: (address: string) => Promise<T>,
): Promise<T> {
  const folder = join(import.meta.dirname, "..");
  const recipe = {
    folder,
    pages: { index: PAGE },
    isRelocatable: false,
    ...(client.vite && { vite: client.vite }),
    settings: { path: join(folder, "services/config.ts"), exportName: "config", values: config },
    // Scripts may come only from the site itself. The second source lets the browser compile
    // WebAssembly, which it would refuse under `'self'` alone.
    getPolicy: () => ({ "script-src": "'self' 'wasm-unsafe-eval'" }),
  };
  const { files } = await buildViteSite(recipe, { settings: running.settings });
  // With port 0 the system picks a free one, which is why the address is read from the server
  // afterwards.
  const server = await serveSite({ port: 0, getFiles: () => files });
  const address = server.address();
  try {
    return await work(`http://localhost:${typeof address === "object" ? address?.port : ""}/${PAGE}`);
  } finally {
    server.close();
    // `close` only stops new connections; those that the browser keeps open would hold the server
    // up.
    server.closeAllConnections();
  }
}

/** A burst for each relay, one after the other. */
function writeBursts(): Event[][] {
  const keys = Array.from({ length: 20 }, (_, index) => createKey(`busy ${index}`));
  const now = Math.floor(Date.now() / 1000);
  // 5000 events a second in 5 bursts over 50 relays make 20 events for each burst. With 3 seconds
  // that is 750 bursts and 15,000 events. The numbers have to divide evenly, or the rate is no
  // longer the one in the measure's name.
  const size = EVENTS_PER_SECOND / BURSTS_PER_SECOND / RELAY_COUNT;
  return Array.from({ length: SECONDS * BURSTS_PER_SECOND * RELAY_COUNT }, (_, burst) =>
    Array.from({ length: size }, (_, index) => {
      const content = `Burst ${burst}, note ${index}`;
      // Each event carries one of eight tags and so matches one of its relay's eight
      // subscriptions. Of 20 events, parts 0 to 3 get three each and parts 4 to 7 two each.
      const tags = [["t", `part${index % SUBSCRIPTIONS_EACH}`]];
      // Dated a minute ahead, because some time passes between the writing and the sending.
      const draft = { kind: 1, created_at: now + 60, content, tags };
      return finalizeEvent(draft, keys[index % keys.length] ?? createKey("busy"));
    }),
  );
}

async function sendBursts(relays: RelayControl[], bursts: Event[][]): Promise<void> {
  // Each round takes one burst per relay: bursts 0 to 49 first, then 50 to 99, for 15 rounds in
  // all.
  for (let start = 0; start < bursts.length; start += relays.length) {
    // The clock starts before the publishing, so a round lasts 200 ms including it, and longer
    // only if the relays take longer.
    const next = new Promise((resolve) => setTimeout(resolve, 1000 / BURSTS_PER_SECOND));
    await Promise.all(relays.map((relay, index) => relay.publish(...(bursts[start + index] ?? []))));
    await next;
  }
}

/** How long one frame in a hundred takes or longer until so many events are there, and a second after. */
function watchFrames(page: Page, eventCount: number): Promise<number> {
  // This function runs in the page and sees nothing of this module, so the count is handed in as
  // an argument.
  return page.evaluate(async (wanted) => {
    const frames: number[] = [];
    let last = performance.now();
    let end = Number.POSITIVE_INFINITY;
    while (last < end) {
      await new Promise(requestAnimationFrame);
      const now = performance.now();
      frames.push(now - last);
      last = now;
      // The first frame that finds enough events sets the end, and `Math.min` keeps later frames
      // from moving it. With 0 wanted, that is the first frame, so the quiet page is watched for
      // about a second.
      if (globalThis.receivedCount >= wanted) end = Math.min(end, now + 1000);
    }
    // Sorted from short to long: of 200 frames this takes index 198, the second longest.
    return frames.sort((a, b) => a - b)[Math.floor(frames.length * 0.99)] ?? 0;
  }, eventCount);
}

/** How smooth a page stays while many relays send thousands of notes, beside the same page when they are quiet. */
export async function measureBusyRelays(bench: Bench<NostrNetwork>): Promise<Measure[]> {
  const ordinary = bench.running.urls.relays.ordinary ?? "";
  const relays = Array.from(
    { length: RELAY_COUNT },
    (_, index) => new RelayControl(ordinary.replace("//harbour.", `//busy${index}.`)),
  );
  const bursts = writeBursts();
  return withBusyPage(bench, async (address) => {
    const context = await bench.openContext();
    const page = await context.newPage();
    await page.goto(address);
    // The page's script defines this function when it runs, which can be after the page counts as
    // loaded.
    await page.waitForFunction(() => "followRelays" in globalThis);
    // Waits for the promise of `followRelays`, so all 400 subscriptions have had their stored
    // events before the first frame is timed.
    await page.evaluate(([urls, each]) => globalThis.followRelays(urls, each), [
      relays.map(({ url }) => url),
      SUBSCRIPTIONS_EACH,
    ] as const);
    const bare = await watchFrames(page, 0);
    // Not awaited yet: the page has to be watching while the bursts are sent.
    const watching = watchFrames(page, bursts.flat().length);
    await sendBursts(relays, bursts);
    const frameMs = await watching;
    await context.close();
    const name = `slow frames, ${EVENTS_PER_SECOND} events/s`;
    return [{ name, client: frameMs, bare, unit: "ms" }];
  });
}
