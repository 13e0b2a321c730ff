/*
 * These flows check that what a person has on the relays stays right while other devices change
 * it: follow lists that grow in two places, and a payment address that moves between visits. They
 * act as the other device by signing events with the person's key and publishing them straight to
 * chosen relays, then read the relays or the page to see what the client made of it. One flow
 * stands apart and turns the translation of a note on and off.
 */
import { decode, npubEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const path = `/notes/${urls.events.greenWindow}`;

test("somebody met in a note is followed from the card on the name; whom another device follows since stays", async () => {
  const { pubkey, nsec } = getPerson("edda");
  const [caio, petra] = [getPerson("caio"), getPerson("petra")];
  const relays = [urls.relays.ordinary, urls.relays.third].map((url = "") => new RelayControl(url));
  // The results keep the order of the relays. A relay without a list gives undefined, which the
  // callers have to allow for.
  const readLists = () =>
    Promise.all(relays.map(async (relay) => (await relay.stored({ kinds: [3], authors: [pubkey] }))[0]));
  const key = decode(nsec);
  const [first] = await readLists();
  // Checking the type also narrows the decoded value, so key.data can be used for signing below.
  if (!first || key.type !== "nsec") throw new Error("Edda has no list or no key");
  // An earlier run may have added both.
  const others = first.tags.filter(([, value]) => value !== caio.pubkey && value !== petra.pubkey);
  // The list is signed once and sent to the given relays one after another, so they hold the same
  // event.
  const publishList = async (tags: string[][], created_at: number, to: RelayControl[]) => {
    const list = finalizeEvent({ kind: 3, content: "", tags, created_at }, key.data);
    for (const relay of to) await relay.publish(list);
  };
  // Of a kind 3 list, the version with the later date counts. Starting from a stored date of 100,
  // this one gets 101 and knows neither person, and the one with Petra gets 102.
  await publishList(others, first.created_at + 1, relays);

  const page = await openClient({ account: "edda", path });
  await page.locator(".note-author-name", { hasText: "Caio" }).first().hover();
  const card = page.locator(".profile-card");
  // The card is ready before the other device acts, so the list with Petra appears between drawing
  // the button and clicking it.
  await card.getByRole("button", { name: "Follow", exact: true }).waitFor();
  const withPetra = [...others, ["p", petra.pubkey]];
  // Only the third relay gets the newer list. The ordinary one still has the version without
  // Petra, so a client that built on that alone would lose her.
  await publishList(withPetra, first.created_at + 2, relays.slice(1));
  await card.getByRole("button", { name: "Follow", exact: true }).click();
  await card.getByRole("button", { name: "Following" }).waitFor();
  // The new person comes last, after the tags that were there, and both relays must end with
  // exactly this order.
  const expected = [...withPetra, ["p", caio.pubkey]];
  await expect
    .poll(async () => (await readLists()).map((found) => found?.tags))
    .toEqual([expected, expected]);
});

test("two devices that follow somebody in the same moment lose neither", async () => {
  const { pubkey, nsec } = getPerson("sten");
  const followed = [getPerson("caio"), getPerson("petra")];
  const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
  const readLists = () =>
    Promise.all(relays.map(async (relay) => (await relay.stored({ kinds: [3], authors: [pubkey] }))[0]));
  const key = decode(nsec);
  if (key.type !== "nsec") throw new Error("Sten has no key");
  // An earlier run may have added both.
  const createdAt = Math.max(...(await readLists()).map((list) => list?.created_at ?? 0)) + 1;
  // Both devices start from a list with one person, dated one second after the newest found on
  // either relay. That person must survive as well.
  const tags = [["p", getPerson("edda").pubkey]];
  const before = finalizeEvent({ kind: 3, content: "", tags, created_at: createdAt }, key.data);
  for (const relay of relays) await relay.publish(before);

  // Both pages show their button before either is clicked, so neither device has seen the other's
  // follow when it begins.
  const buttons = await Promise.all(
    followed.map(async ({ npub }) => {
      const page = await openClient({ account: "sten", path: `/users/${npub}` });
      const button = page.locator(".profile-actions").getByRole("button", { name: "Follow", exact: true });
      await button.waitFor();
      return button;
    }),
  );
  await Promise.all(buttons.map((button) => button.click()));
  // Which device finishes first is open, so the order of the tags is too. Both sides are sorted
  // before they are compared.
  const expected = [...tags, ...followed.map((person) => ["p", person.pubkey])].sort();
  await expect
    .poll(async () => (await readLists()).map((list) => list?.tags.toSorted()))
    .toEqual([expected, expected]);
});

test("a note in another language is translated, and shown as it was again", async () => {
  const page = await openClient({ account: "juno", path });
  const note = page.locator(".note-view").first();
  await note.getByRole("button", { name: "Translate" }).click();
  await note.getByText("[English]").first().waitFor();
  await note.getByRole("button", { name: "Show original" }).click();
  // The marker has to vanish, and waiting for a text cannot show that; the count is polled down to
  // 0 instead.
  await expect.poll(() => note.getByText("[English]").count()).toBe(0);
});

test("the address to pay somebody is the one that they have now, not the one of the last visit", async () => {
  // The key is new, so no profile of an earlier run can be found for it.
  const key = generateSecretKey();
  const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
  // The address sits in the JSON content of a kind 0 profile. Both relays get the same event, so
  // neither is left with the former address.
  async function moveTo(lud16: string, created_at: number): Promise<void> {
    const profile = finalizeEvent({ kind: 0, content: JSON.stringify({ lud16 }), tags: [], created_at }, key);
    await Promise.all(relays.map((relay) => relay.publish(profile)));
  }
  const now = Math.floor(Date.now() / 1000);
  // One second apart is enough for the second profile to count as newer, and neither date lies in
  // the future.
  await moveTo("old@purse.example", now - 1);
  const page = await openClient({ account: "juno", path: `/users/${npubEncode(getPublicKey(key))}` });
  // The old address must have been shown once, or the reload would not be a return to a profile
  // seen before.
  await page.getByText("old@purse.example").first().waitFor();
  await moveTo("new@vault.example", now);
  await page.reload();
  await page.getByText("new@vault.example").first().waitFor();
  // The new address is on the page by now, so a single look is enough to find the old one still
  // beside it.
  expect(await page.getByText("old@purse.example").count()).toBe(0);
});
