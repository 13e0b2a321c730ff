/*
 * Drives the emoji set pages as one account while the same account also writes from "another
 * device", which is played by signing events here and publishing them to the relays directly.
 * Results are read back from the relays, not just from the page. The last test uploads a
 * photograph through two kinds of services and reads the bytes that are served. The tests share
 * the account, so they use random titles or newer dates to stand apart from what is already
 * stored.
 */
import type { NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { finalizeEvent } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls, settings } = getClient<NostrNetwork>();
const { ordinary, second, third } = urls.relays;
const relays = [ordinary, second, third].map((url = "") => new RelayControl(url));

/** The newest version of each emoji set with this title. */
async function findSets(title: string) {
  const events = (await Promise.all(relays.map((relay) => relay.stored({ kinds: [30030] })))).flat();
  const sets = events
    .filter(({ tags }) => tags.some(([name, value]) => name === "title" && value === title))
    .toSorted((a, b) => a.created_at - b.created_at);
  // A map keeps the last entry for a key, so with the oldest first the newest version of each "d"
  // tag wins. Copies from several relays fall together in the same way.
  return [...new Map(sets.map((set) => [set.tags.find(([name]) => name === "d")?.[1], set])).values()];
}
/**
 * Gives one list per set, so a comparison with [["sun"]] also proves that there is just one set
 * with this title.
 */
const getShortcodes = async (title: string) =>
  (await findSets(title)).map(({ tags }) =>
    tags.flatMap(([name, value]) => (name === "emoji" ? [value] : [])),
  );

/** What the account writes on another device, after the version that is given. */
async function publishElsewhere({
  kind,
  tags,
  created_at,
}: Pick<NostrEvent, "kind" | "tags" | "created_at">) {
  const { data: key } = decode(getPerson("teo").nsec);
  if (!(key instanceof Uint8Array)) throw new Error("The account has no key");
  // Of two versions of such an event the later date wins, so one second more is enough to replace
  // the given one.
  const event = finalizeEvent({ kind, tags, content: "", created_at: created_at + 1 }, key);
  for (const relay of relays) await relay.publish(event);
  return event;
}

const getRow = (page: Page, index: number) => page.locator(".emoji-row").nth(index);
async function fillRow(page: Page, index: number, shortcode: string): Promise<void> {
  await getRow(page, index).getByLabel("shortcode").fill(shortcode);
  await getRow(page, index).getByLabel("Image URL").fill(`https://m.example/${shortcode}.png`);
}
const save = (page: Page) => page.getByRole("button", { name: "Save" }).click();

test("a set survives a failure to save it, and editing it keeps what another device has added", async () => {
  const page = await openClient({ account: "teo", path: "/settings/emoji-packs" });
  const title = `Weather ${crypto.randomUUID().slice(0, 8)}`;
  await page.getByRole("button", { name: "Create emoji set" }).click();
  await page.getByLabel("Title").fill(title);
  await fillRow(page, 0, "sun");
  // The first attempt has to fail without emptying the form, because the second "Save" sends what
  // was typed before.
  await page.context().setOffline(true);
  await save(page);
  await page.getByText("Failed to create emoji set").first().waitFor();
  await page.context().setOffline(false);
  await save(page);
  const card = page.locator(".note-card", { hasText: title });
  await card.getByRole("link", { name: "Edit" }).click();
  // A single set shows that the failed attempt and the repeated one didn't become two.
  await expect.poll(() => getShortcodes(title)).toEqual([["sun"]]);

  await getRow(page, 0).waitFor();
  await page.getByRole("button", { name: "Add emoji" }).click();
  await fillRow(page, 1, "rain");
  // The editor is already open with this version, so what is published next is news to it.
  const [set] = await findSets(title);
  if (!set) throw new Error("There is no set to change");
  await publishElsewhere({
    ...set,
    tags: [
      ...set.tags,
      ["emoji", "fog", "https://m.example/fog.png"],
      ["image", "https://m.example/set.png"],
    ],
  });
  await page.waitForTimeout(1100);
  await page.reload();
  // The second row hasn't been saved yet, so it has to outlive the reload on the device itself.
  await expect.poll(() => getRow(page, 1).getByLabel("shortcode").inputValue()).toBe("rain");
  await save(page);
  // The emoji from elsewhere is merged in behind the rows of the editor: neither side's addition
  // is lost.
  await expect.poll(() => getShortcodes(title)).toEqual([["sun", "rain", "fog"]]);
  // A tag that was never edited here has to survive the saving, too.
  expect((await findSets(title))[0]?.tags).toContainEqual(["image", "https://m.example/set.png"]);

  await card.getByRole("link", { name: "Edit" }).click();
  await expect.poll(() => page.locator(".emoji-row").count()).toBe(3);
});

test("a set that another device has added already shows as added once it is pressed here", async () => {
  const { pubkey } = getPerson("teo");
  const lists = await Promise.all(relays.map((relay) => relay.stored({ kinds: [10030], authors: [pubkey] })));
  // The empty list must be newer than any stored one, even one dated ahead of the clock. With the
  // clock at 1000 and a list from 1005 this is 1005, and the empty list gets 1006. The clock's own
  // value also covers the case of no list.
  const newest = Math.max(Math.floor(Date.now() / 1000), ...lists.flat().map((list) => list.created_at));
  const empty = await publishElsewhere({ kind: 10030, tags: [], created_at: newest });

  const page = await openClient({ account: "teo", path: "/settings/emoji-packs" });
  // Proves that the client has the empty list before the other device changes it.
  await page.getByText("no emoji packs found").waitFor();
  await page.getByRole("tab", { name: "Explore" }).click();
  const card = page.locator(".note-card", { hasText: "The town, small" });
  await card.getByRole("button", { name: "Add", exact: true }).waitFor();
  // Built on the empty list, so it is dated one second after it and replaces it.
  await publishElsewhere({ ...empty, tags: [["a", `30030:${getPerson("edda").pubkey}:town-emojis`]] });
  await card.getByRole("button", { name: "Add", exact: true }).click();
  await card.getByRole("button", { name: "Added" }).waitFor();
});

test.each([
  { name: "one's media servers", config: { type: "blossom" } },
  { name: "an upload service", config: { type: "nip96", service: settings.nip96ServiceUrls[0] } },
])("$name gets a photograph without its camera", async ({ config }) => {
  const page = await openClient({ account: "teo", path: "/standalone-emoji-editor" });
  await getRow(page, 0).waitFor();
  const { pubkey } = getPerson("teo");
  // The function runs in the page and can't see variables of the test, so the account and its
  // choice are passed in. The setting is a map from public key to service, and the reload below
  // lets the client start with it.
  await page.evaluate(
    ([owner, choice]) =>
      localStorage.setItem("mediaUploadServiceConfigMap", JSON.stringify({ [String(owner)]: choice })),
    [pubkey, config] as const,
  );
  await page.reload();
  const photograph = sharp({ create: { width: 30, height: 20, channels: 3, background: "#469" } })
    .withExif({
      IFD0: { Model: "Lantern 3000" },
      IFD3: { GPSLatitudeRef: "N", GPSLatitude: "59/1 20/1 0/1" },
    })
    .jpeg();
  const buffer = await photograph.toBuffer();
  // Makes sure that the camera's name is in the file to begin with; otherwise its absence at the
  // end would prove nothing.
  expect(buffer.toString("latin1")).toContain("Lantern 3000");

  await getRow(page, 0).waitFor();
  await getRow(page, 0)
    .locator("input[type=file]")
    .setInputFiles({ name: "harbour.jpg", mimeType: "image/jpeg", buffer });
  const field = getRow(page, 0).getByLabel("Image URL");
  // Waits for the address of the uploaded file, which ends in 64 hexadecimal digits and ".jpg".
  await expect.poll(() => field.inputValue()).toMatch(/[0-9a-f]{64}\.jpg$/);
  const text = await page.evaluate(
    async (url) => {
      // Each byte becomes one character, so that text inside the picture can be searched without
      // any decoding that might lose bytes.
      const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
      return Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
    },
    await field.inputValue(),
  );
  // A JPEG begins with these two bytes. Without this check an error page would pass as well, as it
  // doesn't contain the words below either.
  expect(text).toMatch(/^\xFF\xD8/);
  expect(text).not.toContain("Lantern");
  expect(text).not.toContain("Exif");
});
