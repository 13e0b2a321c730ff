import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { BookmarkList } from "nostr-tools/kinds";
import { afterEach, expect, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson, createTestClient } from "./testClient.ts";

afterEach(() => void vi.restoreAllMocks());

test("what two devices add in one second stays, though the relay knows one version a second and says OK to both", async () => {
  const relay = getTestRelay("changes-in-seconds");
  await relay.behave({ worksInSeconds: true });
  const { pubkey, sign } = createPerson();
  const created_at = Math.floor(Date.now() / 1000);
  await relay.publish(sign({ kind: 10002, tags: [["r", relay.url]], created_at: created_at - 60 }));
  await relay.publish(sign({ kind: BookmarkList, tags: [["e", "before"]], created_at: created_at - 60 }));

  function createDevice() {
    const { client, database } = createTestClient([relay]);
    const change = (id: string) => (event: NostrEvent | null) => {
      const tags = event?.tags ?? [];
      const isThere = tags.some(([, value]) => value === id);
      return isThere
        ? undefined
        : { kind: BookmarkList, content: "", tags: [...tags, ["e", id]], created_at };
    };
    async function save(draft: EventTemplate): Promise<void> {
      const event = sign(draft);
      await client.publishEvent([relay.url], event);
      await database.putReplaceableEvent(event);
    }
    return (id: string) => client.changeOwnEvent({ pubkey, kind: BookmarkList, change: change(id), save });
  }
  const [phone, desk] = [createDevice(), createDevice()];
  await phone("phone");
  await desk("desk");
  const readIds = async () => (await relay.stored({ kinds: [BookmarkList] }))[0]?.tags.map(([, id]) => id);
  await expect.poll(readIds, { timeout: 10_000 }).toEqual(["before", "phone", "desk"]);
});
