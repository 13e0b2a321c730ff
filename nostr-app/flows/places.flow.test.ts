import { naddrEncode, npubEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { ringBell } from "../../practice/shared/sounds.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";
import { waitLonger } from "./waitLonger.ts";

const { urls, clientUrl } = getClient<NostrNetwork>();
const edda = npubEncode(getPerson("edda").pubkey);
const harbour = encodeURIComponent(urls.relays.ordinary ?? "");
const essay = encodeURIComponent("https://harbours.example/essays/endings");

/** Errors that the client itself has thrown or written; what the browser says of dead relays is left out. */
function collectErrors(page: Page): string[] {
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(error.message));
  page.on("console", (message) => {
    const isOwn = !/Failed to load resource|WebSocket connection/.test(message.text());
    if (message.type() === "error" && isOwn) errors.push(message.text());
  });
  return errors;
}

/** What somebody sees at the top of the page, and in it. */
const places: [path: string, title: string, content: string][] = [
  [`/notes/${urls.events.weathervane}`, "Note", "Is the bakery north"],
  [`/notes/${urls.events["standing-on-roofs"]}`, "Note", "The sweeps"],
  ["/notes?t=rooflines", "# rooflines", "A short history of standing on roofs"],
  [`/users/${edda}`, "Edda Rusk", "Puts things back on roofs"],
  [`/users/${edda}/following`, "Edda Rusk's following", "Ivo Marin"],
  [`/users/${edda}/relays`, "Edda Rusk's used relays", "Everybody ties up here"],
  ["/users?s=edda", "Search: edda", "Edda Rusk"],
  [`/relays/${harbour}`, "harbour.localhost", "Everybody ties up here"],
  [`/relays/${harbour}/reviews`, "Reviews for harbour", "There are never more than three stars"],
  [`/external-content?id=${essay}`, "External Content", "The last sentence is worth"],
  [`/follow-packs/${urls.events["roof-people"]}`, "Follow Pack", "People who are up there"],
  ["/search?t=hashtag&q=rooflines", "", "A short history of standing on roofs"],
  [`/search?t=profile&q=${edda}`, "", "Puts things back on roofs"],
  // The feed that has found the notes isn't there any more.
  [`/user-aggregation/x/${edda}`, "", "Puts things back on roofs"],
  ["/settings", "Settings", "Enjoying Corvane?"],
  ["/settings/relays", "Relay settings", "Pull relay sets"],
  ["/settings/system", "System", "Search relays"],
];

/** A busy machine loads no more pages than that in the time of one test. */
const LOADS_EACH = 6;

const visits = [
  { who: "a visitor on a phone", viewport: { width: 390, height: 844 } },
  { who: "somebody signed in at a desk", account: "juno", viewport: { width: 1280, height: 900 } },
].flatMap(({ who, ...reader }) =>
  places.flatMap((_, index) =>
    index % LOADS_EACH === 0
      ? [[who, index, { ...reader, group: places.slice(index, index + LOADS_EACH) }] as const]
      : [],
  ),
);

test.for(visits)(
  "each address that is shared opens what it means for %s, from the one at %i on",
  async ([, , { account, viewport, group }]) => {
    const page = await openClient({ ...(account && { account }), viewport });
    await waitLonger(page);
    const errors = collectErrors(page);
    for (const [path, title, content] of group) {
      await page.goto(path);
      await page.locator(".titlebar:visible", { hasText: title }).first().waitFor();
      await page.getByText(content).locator("visible=true").first().waitFor();
    }
    expect(errors).toEqual([]);
  },
);

test("the code that draws an article is on its way before the article is found", async () => {
  const address = { kind: 30023, pubkey: getPerson("edda").pubkey, identifier: "nobody has written it" };
  const page = await openClient({ path: "/version.json" });
  const request = page.waitForRequest(/\/LongFormArticle-.*\.js/);
  await page.goto(`/notes/${naddrEncode(address)}`, { waitUntil: "commit" });
  await request;
});

test("an address with nonsense in it brings nothing down", async () => {
  const page = await openClient();
  const paths = ["/users/x", "/users/x/following", "/users/x/relays", "/notes/x", "/notes/%", "/dms/x"];
  paths.push(
    "/follow-packs/x",
    "/user-aggregation/x/x",
    "/relays/ftp%3A%2F%2Fx",
    "/emoji-set-editor/x",
    "//",
  );
  for (const path of paths) {
    await page.goto(clientUrl + path);
    await page.locator(".titlebar:visible, .page-content:visible").first().waitFor();
    expect(await page.getByText("Oops, something went wrong.").count(), path).toBe(0);
  }
});

test("from an answer deep in a thread one finds what it answers, and all that stands above it", async () => {
  const relay = new RelayControl(urls.relays.ordinary ?? "");
  const now = Math.floor(Date.now() / 1000);
  const say = async (content: string, minute: number, tags: string[][] = []) => {
    const draft = { kind: 1, content, tags, created_at: now - 600 + 60 * minute };
    const event = finalizeEvent(draft, generateSecretKey());
    await relay.publish(event);
    return event;
  };
  const root = await say("Who has the ladder?", 0);
  const toRoot = ["e", root.id, "", "root"];
  const answer = await say("The goat has it.", 1, [toRoot]);
  const question = await say("Which goat?", 2, [toRoot, ["e", answer.id, "", "reply"]]);
  const last = await say("The one on the roof.", 3, [toRoot, ["e", question.id, "", "reply"]]);

  const page = await openClient({ path: `/notes/${root.id}`, viewport: { width: 390, height: 844 } });
  await page.getByRole("button", { name: "Show replies (2)" }).click();
  const rows = page.locator(".sub-reply");
  await rows.filter({ hasText: last.content }).locator(".reference-pill-press").click();
  await rows.filter({ hasText: question.content }).first().locator("[data-highlighted]").waitFor();

  await rows.last().locator(".content").click();
  await page.locator(".parent-note", { hasText: question.content }).waitFor();
  await page.getByRole("button", { name: "Show thread context" }).click();
  const chain = page.locator(".chain-note");
  await expect
    .poll(() => chain.locator(".content").allTextContents())
    .toEqual([root.content, answer.content, question.content]);
  await page.getByRole("button", { name: "Hide thread context" }).click();
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0);
});

test("a sound that goes on while one browses survives another layout", async () => {
  const address = "https://bells.example/noon.mp3";
  const draft = { kind: 1, content: address, tags: [], created_at: Math.floor(Date.now() / 1000) };
  const note = finalizeEvent(draft, generateSecretKey());
  await new RelayControl(urls.relays.ordinary ?? "").publish(note);
  const page = await openClient({ viewport: { width: 1000, height: 800 } });
  await page.route(address, (route) =>
    route.fulfill({ body: Buffer.from(ringBell([440, 330])), contentType: "audio/wav" }),
  );
  await page.goto(`/notes/${note.id}`);
  await page.getByRole("button", { name: "Keep playing while browsing" }).click();
  const player = await page.locator(".layout-audio").elementHandle();
  await page.setViewportSize({ width: 390, height: 800 });
  const bar = page.locator(".bottom-bar");
  const getGap = async () => {
    const [above, below] = [await player?.boundingBox(), await bar.boundingBox()];
    return above && below ? Math.abs(above.y + above.height - below.y) : undefined;
  };
  await expect.poll(getGap).toBeLessThan(2);
});
