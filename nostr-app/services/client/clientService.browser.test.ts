import { naddrEncode, neventEncode } from "nostr-tools/nip19";
import { afterEach, describe, expect, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson, createTestClient } from "./testClient.ts";

afterEach(() => void vi.restoreAllMocks());

const getRelays = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => getTestRelay(`${name}-${index}`));

describe("reading", () => {
  test("an event of several relays comes once, forged ones and others' never", async () => {
    const relays = getRelays("client-reading", 3);
    const { client } = createTestClient(relays);
    const { pubkey, sign } = createPerson();
    const note = sign({ content: "true" });
    for (const relay of relays) await relay.publish(note);
    await relays[0]?.behave({ forges: true, strays: true });
    const events = await client.query(
      relays.map(({ url }) => url),
      { authors: [pubkey], kinds: [1] },
    );
    expect(events).toEqual([note]);
    expect(client.getSeenEventRelayUrls(note.id).sort()).toEqual(relays.map(({ url }) => url));
    // Nobody else could use these.
    expect(client.getEventHints(note.id)).toEqual(relays.map(({ url }) => url));
  });

  test("a lookup settles although one of four relays is silent", async () => {
    const relays = getRelays("client-silent", 4);
    await relays[0]?.behave({ isSilent: true });
    const { pubkey, sign } = createPerson();
    const [profile, note] = [sign({ kind: 0, content: '{"name":"Ada"}' }), sign({ content: "found" })];
    await relays[3]?.publish(profile, note);
    const { client } = createTestClient(relays);
    const startedAt = performance.now();
    expect((await client.fetchProfile(pubkey))?.username).toBe("Ada");
    expect(await client.fetchEvent(neventEncode({ id: note.id }))).toEqual(note);
    expect(performance.now() - startedAt).toBeLessThan(3000);
  });

  test("an article without an identifier is not taken for another one", async () => {
    const [relay] = getRelays("client-address", 1);
    const { pubkey, sign } = createPerson();
    await relay?.publish(sign({ kind: 30023, tags: [["d", "other"]] }));
    const { client } = createTestClient(relay ? [relay] : []);
    const code = naddrEncode({ kind: 30023, pubkey, identifier: "", relays: relay ? [relay.url] : [] });
    expect(await client.fetchEvent(code)).toBeUndefined();
    const article = sign({ kind: 30023, tags: [["d", ""]] });
    await relay?.publish(article);
    client.addEventToCache(article);
    expect(await client.fetchEvent(code)).toEqual(article);
  });
});
