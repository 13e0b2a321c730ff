import type { NostrEvent } from "nostr-tools/core";
import { generateSecretKey } from "nostr-tools/pure";
import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { type RelayControl, STRICT_BEHAVIOUR } from "../../../practice/nostr/control.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import {
  type DmDevice,
  publishDmRelays,
  startDmDevice,
  startReadyDevice,
  startSecondDevice,
} from "../testDevices.ts";
import { giftWrapService } from "../wraps/giftWrapService.ts";

afterEach(() => void vi.restoreAllMocks());

const getUnread = async (device: DmDevice, peer: DmDevice) =>
  (await device.dms.getConversation(device.pubkey, peer.pubkey))?.unreadCount;

/** One more old message for each page that the device asks this relay for. */
function makeEndless(relay: RelayControl, { client, pubkey }: DmDevice): void {
  const { query } = client;
  vi.spyOn(client, "query").mockImplementation(async (urls, filter, handlers) => {
    const { until = Math.floor(Date.now() / 1000) } = [filter].flat()[0] ?? {};
    if (urls[0] !== relay.url) return query(urls, filter, handlers);
    await new Promise((resolve) => setTimeout(resolve, 20));
    handlers?.onanswer?.(relay.url);
    return [createPerson().sign({ kind: 1059, tags: [["p", pubkey]], created_at: until - 1 })];
  });
}

describe("two devices of one account and a peer", () => {
  test("a message reaches everybody once, and its answer too", async () => {
    const relays = [getTestRelay("dm-three")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const tablet = await startSecondDevice(ada);
    await tablet.start();
    const heard = vi.fn();
    bo.dms.onNewMessage(heard);

    const sent = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "Are you the roof?");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["Are you the roof?"]);
    await expect.poll(() => tablet.readTexts(bo)).toEqual(["Are you the roof?"]);
    await expect.poll(() => ada.dms.getSendingStatus(sent.id)).toBe("sent");
    const answer = { id: sent.id, content: "", senderPubkey: "", tags: [] };
    await bo.dms.sendMessage(bo.pubkey, ada.pubkey, "Most days.", answer);
    await bo.dms.sendReaction(bo.pubkey, ada.pubkey, sent.id, "❤️");

    for (const device of [ada, tablet]) {
      await expect.poll(() => device.readTexts(bo)).toEqual(["Are you the roof?", "Most days.", "❤️"]);
      await expect.poll(() => getUnread(device, bo)).toBe(1);
      const messages = await device.dms.getMessages(device.pubkey, bo.pubkey);
      expect(messages[1]?.replyTo?.content).toBe("Are you the roof?");
      expect(messages.map(({ verified }) => verified ?? true)).toEqual([true, true, true]);
    }
    expect(heard).toHaveBeenCalledTimes(2);
  });

  test("a relay whose history never ends holds up no message from another one that was lost for a while", async () => {
    const [endless, honest] = [getTestRelay("dm-endless"), getTestRelay("dm-endless-other")];
    const ada = await startReadyDevice([honest]);
    const person = createPerson();
    await publishDmRelays(person, [endless, honest], [honest]);
    const bo = await startDmDevice({ person, relays: [endless, honest], defaultRelays: [honest] });
    await bo.encryptionKeys.initializeEncryption(person.signer, person.pubkey);
    makeEndless(endless, bo);
    await endless.behave({ refusesEvents: "blocked: not here" });
    void bo.start();
    await expect.poll(() => honest.connections()).toBe(2);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one"]);
    bo.pool.setNetworkOnline(false);
    await honest.drop();
    for (const text of ["two", "three", "four"]) {
      const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, text);
      await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sent");
    }
    bo.pool.setNetworkOnline(true);
    await bo.pool.checkRelays();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one", "two", "three", "four"]);
  });

  test("a photo that answers a message arrives with the quote", async () => {
    const relays = [getTestRelay("dm-photo")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "Which one?");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["Which one?"]);
    const question = { id, content: "Which one?", senderPubkey: ada.pubkey, tags: [] };
    const url = "https://m.example/file";
    const file = [url, "image/png", new Uint8Array(32), new Uint8Array(12), "00"] as const;
    await bo.dms.sendFileMessage(bo.pubkey, ada.pubkey, ...file, undefined, undefined, undefined, question);
    await expect.poll(() => ada.readTexts(bo)).toEqual(["Which one?", url]);
    const messages = await ada.dms.getMessages(ada.pubkey, bo.pubkey);
    expect(messages[1]?.replyTo?.content).toBe("Which one?");
  });

  test("five messages at once count as five, and reading them on one device leaves nothing unread", async () => {
    const relays = [getTestRelay("dm-five")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await Promise.all(
      [1, 2, 3, 4, 5].map((number) => ada.dms.sendMessage(ada.pubkey, bo.pubkey, String(number))),
    );
    await expect.poll(() => getUnread(bo, ada)).toBe(5);
    await bo.dms.markConversationAsRead(bo.pubkey, ada.pubkey);
    const later = await bo.restart();
    await later.start();
    expect(await getUnread(later, ada)).toBe(0);
  });

  test("in two tabs a message counts once and is told once, and a restart of one leaves the other at work", async () => {
    const relays = [getTestRelay("dm-tabs")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const tab = await startDmDevice({ ...bo });
    await tab.start();
    const heard = vi.fn();
    for (const { dms } of [bo, tab]) dms.onNewMessage(heard);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
    await expect.poll(() => getUnread(bo, ada)).toBe(1);
    await bo.dms.reinit();
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "two");
    await expect.poll(() => getUnread(tab, ada)).toBe(2);
    await expect.poll(() => heard).toHaveBeenCalledTimes(2);
  });

  test("what is read in one tab is read in the other", async () => {
    const relays = [getTestRelay("dm-read-tabs")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
    await expect.poll(() => getUnread(bo, ada)).toBe(1);
    const name = crypto.randomUUID();
    const openTab = () => startDmDevice({ ...bo, channel: new BroadcastChannel(name) });
    const [reading, other] = await Promise.all([openTab(), openTab()]);
    const counts: (number | undefined)[] = [];
    other.dms.onDataChanged(async () => counts.push(await getUnread(other, ada)));
    await reading.dms.markConversationAsRead(bo.pubkey, ada.pubkey);
    await expect.poll(() => counts).toEqual([0]);
  });

  test("a message that one tab is sending is never unsent in another, and goes out once", async () => {
    const relays = [getTestRelay("dm-sending-tabs")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const tab = await startDmDevice({ ...ada });
    await tab.start();
    await relays[0]?.behave({ isSilent: true });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one moment");
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sending");
    await tab.dms.getMessages(ada.pubkey, bo.pubkey);
    expect(tab.dms.getSendingStatus(id)).toBe("sending");
    await relays[0]?.behave({ isSilent: false, refusesEvents: "blocked: not now" });
    await relays[0]?.drop();
    await expect.poll(() => tab.dms.getSendingStatus(id)).toBe("failed");

    await relays[0]?.behave({ refusesEvents: null });
    await Promise.all([ada, tab].map(({ dms }) => dms.resendMessage(id)));
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one moment"]);
    await tab.dms.getMessages(ada.pubkey, bo.pubkey);
    expect(tab.dms.getSendingStatus(id)).not.toBe("failed");
    // In two forms for each of the two people.
    expect(await relays[0]?.stored({ kinds: [1059] })).toHaveLength(4);
  });

  test("a message that waits for its signature is still on its way after another account was here", async () => {
    const relays = [getTestRelay("dm-back")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const approval = Promise.withResolvers<void>();
    const sign = ada.person.signer.signEvent.getMockImplementation() ?? expect.fail();
    ada.person.signer.signEvent.mockImplementation(async (draft) => {
      await approval.promise;
      return sign(draft);
    });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "nearly signed");
    ada.dms.destroy();
    await ada.start();
    await ada.dms.getMessages(ada.pubkey, bo.pubkey);
    expect(ada.dms.getSendingStatus(id)).toBe("sending");
    approval.resolve();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["nearly signed"]);
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sent");
  });

  test("a message that did not arrive is still unsent after a restart, and goes out once", async () => {
    const home = [getTestRelay("dm-unsent-home")];
    const away = [getTestRelay("dm-unsent-away")];
    const ada = await startReadyDevice(home);
    const bo = await startReadyDevice(away, home);
    await away[0]?.behave({ refusesEvents: "blocked: not now" });
    const sent = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "hello?");
    await expect.poll(() => ada.dms.getSendingStatus(sent.id)).toBe("failed");
    const later = await ada.restart();
    await later.start();
    // The list tells it, too.
    await later.dms.getConversations(ada.pubkey);
    await expect.poll(() => later.dms.getSendingStatus(sent.id)).toBe("failed");

    // Meanwhile Bo has chosen another relay.
    const next = [getTestRelay("dm-unsent-next")];
    await home[0]?.publish(
      bo.person.sign({
        kind: 10050,
        tags: [["relay", next[0]?.url ?? ""]],
        created_at: Math.floor(Date.now() / 1000) + 1,
      }),
    );
    // The start may still be trying it.
    await expect
      .poll(async () => {
        await later.dms.resendMessage(sent.id);
        return next[0]?.stored({ kinds: [1059] });
      })
      .toHaveLength(2);
  });

  test("what an earlier page left unsent goes out at the next start, unless it is old or was given up", async () => {
    const relays = [getTestRelay("dm-closed")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const writeInVain = async (text: string) => {
      const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, text);
      await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
      return id;
    };
    await relays[0]?.behave({ refusesEvents: "blocked: not now" });
    const refusedId = await writeInVain("call me?");
    await expect.poll(() => ada.database.getDmMessageById(refusedId)).toMatchObject({ sendState: "failed" });
    const isOnline = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
    const getNow = vi.spyOn(Date, "now").mockReturnValue(Date.now() - 2 * 86_400_000);
    const oldId = await writeInVain("see you tonight");
    getNow.mockRestore();
    await writeInVain("are you there?");

    isOnline.mockRestore();
    const later = await ada.restart();
    await relays[0]?.behave({ refusesEvents: null });
    await later.start();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["are you there?"]);
    await later.readTexts(bo);
    for (const id of [refusedId, oldId]) expect(later.dms.getSendingStatus(id)).toBe("failed");
  });

  test("what an earlier page left goes out, and other devices get the key, while a relay's history never ends", async () => {
    const [endless, honest] = [getTestRelay("dm-endless-start"), getTestRelay("dm-endless-start-other")];
    const bo = await startReadyDevice([honest]);
    const ada = await startReadyDevice([endless, honest], [honest]);
    const isOnline = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
    await honest.behave({ refusesEvents: "blocked: not now" });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "are you there?");
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
    isOnline.mockRestore();
    await honest.behave({ refusesEvents: null });

    const later = await ada.restart();
    makeEndless(endless, later);
    const offered = vi.fn();
    later.dms.onSyncRequest(({ id }) => offered(id));
    void later.start();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["are you there?"]);
    const tags = ["pubkey", "P"].map((name) => [name, createPerson().pubkey]);
    const request = ada.person.sign({ kind: 4454, tags });
    await honest.publish(request);
    await expect.poll(() => offered.mock.calls).toEqual([[request.id]]);
  });

  test("what relays took without the page hearing of it is there once after the next start", async () => {
    const relays = [getTestRelay("dm-unheard")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const findWraps = async () => (await relays[0]?.stored({ kinds: [1059] }))?.map(({ id }) => id).sort();
    await relays[0]?.behave({ lostAnswers: 100 });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "already there");
    await expect.poll(findWraps).toHaveLength(4);
    const wraps = await findWraps();
    // What a page that ends now leaves behind.
    const left = await ada.database.getDmMessageById(id);
    const conversation = await ada.database.getDmConversation(`${ada.pubkey}:${bo.pubkey}`);
    if (!left || !conversation) throw new Error("Nothing was stored");
    await relays[0]?.behave({ lostAnswers: 0 });
    await relays[0]?.drop();
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sent");

    const later = await startDmDevice({ person: ada.person, relays, device: ada.device });
    await later.database.putDmMessage(left);
    await later.database.putDmConversation(conversation);
    await later.start();
    await expect.poll(() => later.database.getDmMessageById(id)).not.toHaveProperty("sendState");
    expect(await findWraps()).toEqual(wraps);
  });

  test("a message that waits is written anew for who has lost the key meanwhile", async () => {
    const relays = [getTestRelay("dm-lost-key")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await relays[0]?.behave({ refusesEvents: "blocked: not now" });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "can you read this?");
    // Before that it goes out again by itself, and for the key of before.
    await expect.poll(() => ada.database.getDmMessageById(id)).toMatchObject({ sendState: "failed" });
    await relays[0]?.behave({ refusesEvents: null });

    const next = await startDmDevice({ person: bo.person, relays });
    next.encryptionKeys.generateEncryptionKey(bo.pubkey);
    await next.encryptionKeys.publishEncryptionKeyAnnouncement(bo.person.signer, bo.pubkey);
    await next.start();
    await ada.dms.resendMessage(id);
    await expect.poll(() => next.readTexts(ada)).toEqual(["can you read this?"]);
  });

  test("a message is not called failed while a copy of it is still on its way", async () => {
    const relays = [getTestRelay("dm-slow-copy")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await relays[0]?.behave({ refusesEvents: "blocked: not now" });
    const publishing = vi.spyOn(ada.client, "publishEvent");
    const { fetchDmRelays } = ada.client;
    const isAnswered = Promise.withResolvers<void>();
    vi.spyOn(ada.client, "fetchDmRelays").mockImplementation(async (pubkey, ...options) => {
      if (pubkey === ada.pubkey) await isAnswered.promise;
      return fetchDmRelays(pubkey, ...options);
    });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "on second thoughts");
    await vi.waitFor(() => expect(publishing.mock.settledResults[0]?.type).toBe("rejected"));
    for (const _ of [1, 2, 3]) await ada.database.getDmMessageById(id);
    expect(ada.dms.getSendingStatus(id)).toBe("sending");
    isAnswered.resolve();
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
  });

  test("a message of a conversation that was deleted meanwhile is not sent by another tab", async () => {
    const relays = [getTestRelay("dm-deleted-unsent")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const tab = await startDmDevice({ ...ada });
    await tab.start();
    await relays[0]?.behave({ isSilent: true });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "on second thoughts");
    const resending = tab.dms.resendMessage(id);
    await expect.poll(() => tab.dms.getSendingStatus(id)).toBe("sending");
    await ada.dms.deleteConversation(ada.pubkey, bo.pubkey);
    await relays[0]?.behave({ isSilent: false, refusesEvents: "blocked: not now" });
    await relays[0]?.drop();
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
    await relays[0]?.behave({ refusesEvents: null });
    await resending;
    expect(await relays[0]?.stored({ kinds: [1059] })).toEqual([]);
  });

  test("messages find their way after the recipient has moved to another relay, in pages that stay open too", async () => {
    const [home, next] = [getTestRelay("dm-moved-home"), getTestRelay("dm-moved-next")];
    const ada = await startReadyDevice([home]);
    const bo = await startReadyDevice([home]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one"]);
    const tablet = await startSecondDevice(bo);
    await tablet.start();
    tablet.dms.destroy();

    const createdAt = Math.floor(Date.now() / 1000) + 1;
    const tags = [["relay", next.url]];
    await home.publish(bo.person.sign({ kind: 10050, tags, created_at: createdAt }));
    const getNow = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_600_000);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "two");
    await expect.poll(() => next.stored({ kinds: [1059] })).toHaveLength(2);
    // As when a computer wakes.
    await home.drop();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one", "two"]);
    getNow.mockRestore();

    // What this device has stored names the old relay.
    const later = await tablet.restart();
    await later.start();
    await expect.poll(() => later.readTexts(ada)).toEqual(["one", "two"]);
  });

  test.each([
    ["relays", "all relays know it"],
    ["relays", "only the slowest relay knows it"],
    ["key", "all relays know it"],
    ["key", "only the slowest relay knows it"],
  ])("a friend with other %s since a moment gets the next message, when %s", async (change, knowledge) => {
    const name = `dm-since-${change}-${knowledge.startsWith("all")}`;
    const [home, slow, next] = ["home", "slow", "next"].map((each) => getTestRelay(`${name}-${each}`));
    if (!home || !slow || !next) throw new Error("Three relays are needed");
    const ada = await startReadyDevice([home], [home, slow]);
    const bo = await startReadyDevice([home], [home, slow]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["one"]);
    bo.dms.destroy();
    const { pubkey: newKey } = createPerson();
    const news = bo.person.sign({
      created_at: Math.floor(Date.now() / 1000) + 1,
      ...(change === "key"
        ? { kind: 10044, tags: [["n", newKey]] }
        : { kind: 10050, tags: [["relay", next.url]] }),
    });
    await slow.behave({ delayMs: 500 });
    await slow.publish(news);
    if (knowledge.startsWith("all")) await home.publish(news);
    const now = Date.now;
    vi.spyOn(Date, "now").mockImplementation(() => now() + 11_000);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "two");
    const findWraps = () =>
      change === "key" ? home.stored({ "#p": [newKey] }) : next.stored({ kinds: [1059] });
    await expect.poll(findWraps).toHaveLength(2);
  });

  test("somebody who changes the key each moment doesn't have a message signed and sent for ever", async () => {
    const home = getTestRelay("dm-restless");
    const ada = await startReadyDevice([home]);
    const bo = await startReadyDevice([home]);
    bo.dms.destroy();
    const written: string[] = [];
    const { wrapRumor } = giftWrapService;
    vi.spyOn(giftWrapService, "wrapRumor").mockImplementation(async (rumor, ...options) => {
      written.push(rumor.content);
      const wraps = await wrapRumor(rumor, ...options);
      const created_at = Math.floor(Date.now() / 1000) + written.length;
      const tags = [["n", createPerson().pubkey]];
      await ada.client.updateEncryptionKeyAnnouncementCache(
        bo.person.sign({ kind: 10044, tags, created_at }),
      );
      return wraps;
    });
    const count = (text: string) => written.filter((content) => content === text).length;
    for (const text of ["one", "two"]) {
      await ada.dms.sendMessage(ada.pubkey, bo.pubkey, text);
      await expect.poll(() => count(text)).toBeGreaterThanOrEqual(4);
    }
    expect([count("one"), count("two")]).toEqual([4, 4]);
  });

  test.each(["a friend", "the account's other device"])(
    "%s that has moved gets what was written while no relay could tell that",
    async (who) => {
      const [home, knowing, next] = ["home", "knowing", "next"].map((name) =>
        getTestRelay(`dm-untold-${name}-${who.length}`),
      );
      if (!home || !knowing || !next) throw new Error("Three relays are needed");
      const ada = await startReadyDevice([home], [home, knowing]);
      const bo = await startReadyDevice([home], [home, knowing]);
      await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "one");
      await expect.poll(() => bo.readTexts(ada)).toEqual(["one"]);
      bo.dms.destroy();
      const created_at = Math.floor(Date.now() / 1000) + 1;
      const { person } = who === "a friend" ? bo : ada;
      await knowing.publish(person.sign({ kind: 10050, tags: [["relay", next.url]], created_at }));
      await knowing.behave({ refusesConnections: true });
      await knowing.drop();
      await home.behave({ servedKinds: [1059] });
      const now = Date.now;
      vi.spyOn(Date, "now").mockImplementation(() => now() + 11_000);
      const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "two");
      await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sent");
      await knowing.behave({ refusesConnections: false });
      await expect.poll(() => next.stored({ kinds: [1059] })).toHaveLength(2);
    },
  );

  test("what is written goes to the account's other device, too, which has just moved to another relay", async () => {
    const [home, next] = [getTestRelay("dm-copy-home"), getTestRelay("dm-copy-next")];
    const ada = await startReadyDevice([home]);
    const bo = await startReadyDevice([home]);
    const tags = [["relay", next.url]];
    const createdAt = Math.floor(Date.now() / 1000) + 1;
    await home.publish(ada.person.sign({ kind: 10050, tags, created_at: createdAt }));
    const now = Date.now;
    vi.spyOn(Date, "now").mockImplementation(() => now() + 11_000);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "for my tablet");
    await expect.poll(() => next.stored({ kinds: [1059] })).toHaveLength(2);
  });

  test.each(["after a while", "when its user comes back"])(
    "a device that stays open listens where another one of the account has moved to: %s",
    async (moment) => {
      const [home, next] = ["home", "next"].map((name) =>
        getTestRelay(`dm-own-moved-${name}-${moment.length}`),
      );
      if (!home || !next) throw new Error("Two relays are needed");
      const setTimer = vi.spyOn(globalThis, "setTimeout");
      const ada = await startReadyDevice([home]);
      const bo = await startReadyDevice([home]);
      const findTimers = () => setTimer.mock.calls.filter(([, delayMs]) => delayMs === 600_000);
      await expect.poll(findTimers).toHaveLength(2);
      const timers = findTimers();
      setTimer.mockRestore();
      const tags = [["relay", next.url]];
      const createdAt = Math.floor(Date.now() / 1000) + 1;
      await home.publish(bo.person.sign({ kind: 10050, tags, created_at: createdAt }));
      const now = Date.now;
      vi.spyOn(Date, "now").mockImplementation(() => now() + 61_000);
      if (moment === "after a while") for (const [end] of timers) Reflect.apply(end, undefined, []);
      else document.dispatchEvent(new Event("visibilitychange"));
      await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "over here");
      await expect.poll(() => bo.readTexts(ada)).toEqual(["over here"]);
    },
  );

  test("what was written without a network goes out when it is back, also after a refresh", async () => {
    const relays = [getTestRelay("dm-tunnel")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const isOnline = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
    await relays[0]?.behave({ refusesEvents: "error: no way out" });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "nearly there");
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
    await ada.dms.reinit();
    await relays[0]?.behave({ refusesEvents: null });
    isOnline.mockReturnValue(true);
    window.dispatchEvent(new Event("online"));
    await expect.poll(() => bo.readTexts(ada)).toEqual(["nearly there"]);
  });

  test("a reaction that no relay would take goes out later, or is taken back", async () => {
    const relays = [getTestRelay("dm-reaction")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const { id } = await bo.dms.sendMessage(bo.pubkey, ada.pubkey, "Five o'clock?");
    await expect.poll(() => ada.readTexts(bo)).toHaveLength(1);
    const failed = vi.fn();
    ada.dms.onReactionFailed(failed);
    const isOnline = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
    await relays[0]?.behave({ refusesEvents: "blocked: not now" });
    await ada.dms.sendReaction(ada.pubkey, bo.pubkey, id, "👍");
    await relays[0]?.behave({ refusesEvents: null });
    isOnline.mockRestore();
    window.dispatchEvent(new Event("online"));
    await expect.poll(() => bo.readTexts(ada)).toEqual(["Five o'clock?", "👍"]);
    expect(failed).not.toHaveBeenCalled();

    ada.person.signer.signEvent.mockRejectedValue(new Error("The user has refused"));
    await ada.dms.sendReaction(ada.pubkey, bo.pubkey, id, "👎");
    await expect.poll(() => failed).toHaveBeenCalledOnce();
  });

  test.each(["reacts", "writes"])(
    "who %s before the friend's last words have come still hears of them",
    async (act) => {
      const relays = [getTestRelay(`dm-late-${act}`)];
      const ada = await startReadyDevice(relays);
      const bo = await startReadyDevice(relays);
      const now = Date.now;
      let passedMs = 0;
      vi.spyOn(Date, "now").mockImplementation(() => now() + passedMs);
      const { id } = await bo.dms.sendMessage(bo.pubkey, ada.pubkey, "Five o'clock?");
      await expect.poll(() => ada.readTexts(bo)).toHaveLength(1);
      await ada.dms.markConversationAsRead(ada.pubkey, bo.pubkey);
      ada.dms.resetEncryption();
      passedMs = 5000;
      const last = await bo.dms.sendMessage(bo.pubkey, ada.pubkey, "No, six!");
      await expect.poll(() => bo.dms.getSendingStatus(last.id)).toBe("sent");
      passedMs = 10_000;
      const isReaction = act === "reacts";
      if (isReaction) await ada.dms.sendReaction(ada.pubkey, bo.pubkey, id, "👍");
      else await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "👍");
      await ada.dms.markConversationAsRead(ada.pubkey, bo.pubkey);
      await ada.start();
      await expect.poll(() => ada.readTexts(bo)).toEqual(["Five o'clock?", "No, six!", "👍"]);
      await expect.poll(() => getUnread(ada, bo)).toBe(1);
      const [conversation] = await ada.dms.getConversations(ada.pubkey);
      expect(conversation?.lastMessageRumor?.content).toBe(isReaction ? "No, six!" : "👍");

      // For all that another device knows, who has answered has read.
      const tablet = await startSecondDevice(ada);
      await tablet.start();
      await expect.poll(() => tablet.readTexts(bo)).toHaveLength(3);
      await expect.poll(() => getUnread(tablet, bo)).toBe(isReaction ? 2 : 0);
    },
  );

  test("a reaction to old words that an earlier page has left goes out", async () => {
    const relays = [getTestRelay("dm-reaction-left")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await ada.database.putDmConversation({
      key: `${ada.pubkey}:${bo.pubkey}`,
      pubkey: bo.pubkey,
      lastMessageAt: Math.floor(Date.now() / 1000) - 7 * 86_400,
      unreadCount: 0,
      hasReplied: true,
      deleted: false,
    });
    await relays[0]?.behave({ refusesEvents: "blocked: not now" });
    const givenUp = vi.fn();
    ada.dms.onReactionFailed(givenUp);
    const reaction = await ada.dms.sendReaction(ada.pubkey, bo.pubkey, "ab".repeat(32), "👍");
    await expect.poll(() => givenUp).toHaveBeenCalledOnce();
    const later = await ada.restart();
    // As it is when the page ends before that.
    await later.database.putDmMessage(reaction);
    await relays[0]?.behave({ refusesEvents: null });
    await later.start();
    await expect.poll(() => bo.readTexts(ada)).toEqual(["👍"]);
  });

  test("what came while the network was away is there soon after its return", async () => {
    const relays = [getTestRelay("dm-lift")];
    const ada = await startReadyDevice(relays);
    const { dms, person, device, database } = await startReadyDevice(relays);
    dms.destroy();
    const bo = await startDmDevice({ person, relays, device, database, retryAfterMs: 600_000 });
    vi.spyOn(bo.client, "subscribe").mockImplementation((_, __, { oneose }) => {
      queueMicrotask(() => oneose?.(true));
      return { close: () => {} };
    });
    await bo.start();
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "between two floors");
    window.dispatchEvent(new Event("online"));
    await expect.poll(() => bo.readTexts(ada)).toEqual(["between two floors"]);
  });

  test("a relay that fails right after the network's return is asked again soon, though another one is slow", async () => {
    const [home, slow] = [getTestRelay("dm-back-home"), getTestRelay("dm-back-slow")];
    const ada = await startReadyDevice([home]);
    const { dms, person, device, database } = await startReadyDevice([home, slow], [home]);
    dms.destroy();
    const relays = [home, slow];
    const bo = await startDmDevice({
      person,
      relays,
      defaultRelays: [home],
      device,
      database,
      retryAfterMs: 600_000,
    });
    vi.spyOn(bo.client, "subscribe").mockImplementation((_, __, { oneose }) => {
      queueMicrotask(() => oneose?.(true));
      return { close: () => {} };
    });
    await bo.start();
    await slow.behave({ refusedKinds: [1059] });
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "after the tunnel");
    // Longer than it takes until a device that has come online counts as settled.
    await slow.behave({ delayMs: 4000 });
    const query = vi.spyOn(bo.client, "query").mockResolvedValueOnce([]);
    // The line comes and goes.
    window.dispatchEvent(new Event("online"));
    window.dispatchEvent(new Event("online"));
    await expect.poll(() => bo.readTexts(ada)).toEqual(["after the tunnel"]);
    expect(query.mock.calls[0]?.[0]).toEqual([home.url]);
  });

  test("a message that is too large is never stored where relays name their limit, and else fails at once", async () => {
    const open = getTestRelay("dm-too-large");
    const secretive = getTestRelay("dm-too-large-unsaid");
    await open.behave({ maxEventSize: 20_000 });
    await secretive.behave({ maxEventSize: 20_000, hidesInformation: true });
    const relays = [open, secretive];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice([open], relays);
    const cy = await startReadyDevice([secretive], relays);
    const send = (friend: DmDevice, length: number) =>
      ada.dms.sendMessage(ada.pubkey, friend.pubkey, "a".repeat(length));
    const refused = vi.fn();
    ada.dms.onMessageTooLarge((_, error) => refused(getErrorMessages(error)));
    await expect(send(bo, 12_000)).rejects.toThrow("Probably too large");
    await send(bo, 5000);
    await expect.poll(() => bo.readTexts(ada)).toHaveLength(1);
    expect(await ada.readTexts(bo)).toHaveLength(1);
    expect(refused).not.toHaveBeenCalled();

    const { id } = await send(cy, 12_000);
    await expect.poll(() => refused).toHaveBeenCalledWith([expect.stringContaining("too large")]);
    expect(await ada.database.getDmMessageById(id)).toMatchObject({ sendState: "failed" });
  });

  test("a message that only one of the friend's four relays has taken is sent", async () => {
    const relays = [1, 2, 3, 4].map((number) => getTestRelay(`dm-four-${number}`));
    const home = relays.slice(0, 1);
    const ada = await startReadyDevice(home);
    const bo = await startReadyDevice(relays, home);
    await Promise.all(relays.slice(1).map((relay) => relay.behave({ refusedKinds: [1059] })));
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "the last one standing");
    await expect.poll(() => ada.dms.getSendingStatus(id)).not.toBe("sending");
    expect(ada.dms.getSendingStatus(id)).toBe("sent");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["the last one standing"]);
  });

  test("what the relays would not take at first goes out by itself a little later", async () => {
    const relays = [getTestRelay("dm-busy")];
    const { dms, person, device, database } = await startReadyDevice(relays);
    dms.destroy();
    // It tries once more only: the relays must be ready by then.
    const ada = await startDmDevice({ person, relays, device, database, retryAfterMs: 5000 });
    await ada.start();
    const bo = await startReadyDevice(relays);
    await relays[0]?.behave({ refusesEvents: "error: busy" });
    const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "once more");
    await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("failed");
    await relays[0]?.behave({ refusesEvents: null });
    await expect.poll(() => bo.readTexts(ada)).toEqual(["once more"]);
  });

  test.each(["the same page", "the next start"])(
    "what the own relays would not take when it arrived comes to the other devices: from %s",
    async (sender) => {
      const [home, away] = [getTestRelay("dm-own-home"), getTestRelay("dm-own-away")];
      const ada = await startReadyDevice([home], [home, away]);
      const bo = await startReadyDevice([away], [home, away]);
      await home.behave({ refusedKinds: [1059] });
      const { id } = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "I said so");
      await expect.poll(() => ada.dms.getSendingStatus(id)).toBe("sent");
      if (sender === "the next start") ada.dms.destroy();
      await home.behave({ refusedKinds: [] });
      if (sender === "the next start") await (await ada.restart()).start();
      const tablet = await startSecondDevice(ada);
      await tablet.start();
      await expect.poll(() => tablet.readTexts(bo)).toEqual(["I said so"]);
      await expect.poll(async () => (await ada.database.getDmMessageById(id))?.wrapped).toBeUndefined();
    },
  );

  test("a deleted conversation stays deleted through sync and restart, until somebody writes again", async () => {
    const relays = [getTestRelay("dm-deleted")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "secret");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["secret"]);
    const hourAhead = Date.now() + 3_600_000;
    const clock = vi.spyOn(Date, "now").mockReturnValue(hourAhead);
    await bo.dms.deleteConversation(bo.pubkey, ada.pubkey);
    clock.mockRestore();
    const later = await bo.restart();
    await later.start();
    expect(await later.database.getAllDmMessagesForAccount(bo.pubkey)).toEqual([]);
    expect(await later.dms.getConversations(bo.pubkey)).toEqual([]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "again");
    await expect.poll(() => later.readTexts(ada)).toEqual(["again"]);
  });
});

/** Gift wraps for a device, as somebody else would have sent them. */
async function writeWraps(from: DmDevice, to: DmDevice, texts: string[], secondsAgo: number) {
  const [mine, theirs] = [from, to].map(({ encryptionKeys, pubkey }) =>
    encryptionKeys.getEncryptionKeypair(pubkey),
  );
  if (!mine || !theirs) throw new Error("A device has no key");
  const at = Math.floor(Date.now() / 1000) - secondsAgo;
  return texts.map((text): NostrEvent => {
    const rumor = giftWrapService.buildRumor(text, from.pubkey, to.pubkey, at);
    const seal = giftWrapService.createLegacySeal(rumor, mine.privkey, theirs.pubkey);
    return giftWrapService.createGiftWrap(seal, theirs.pubkey, [
      ["p", theirs.pubkey],
      ["p", to.pubkey],
    ]);
  });
}

test("who has set up private messages since the last look can be written to", async () => {
  const relay = getTestRelay("dm-since");
  const ada = await startReadyDevice([relay]);
  const person = createPerson();
  expect(await ada.dms.checkDmSupport(person.pubkey)).toMatchObject({ hasDmRelays: false });
  await relay.publish(
    person.sign({ kind: 10050, tags: [["relay", relay.url]] }),
    person.sign({ kind: 10044, tags: [["n", ada.pubkey]] }),
  );
  const support = { hasDmRelays: true, hasEncryptionKey: true, encryptionPubkey: ada.pubkey };
  expect(await ada.dms.checkDmSupport(person.pubkey)).toEqual(support);
});

test("a file with a message of a friend whose clock was years ahead leaves the newest one in the list", async () => {
  const [ada, bo] = [createPerson(), createPerson()];
  const device = await startDmDevice({ person: ada, relays: [] });
  const now = Math.floor(Date.now() / 1000);
  const write = (text: string, createdAt: number) =>
    giftWrapService.buildRumor(text, bo.pubkey, ada.pubkey, createdAt);
  const ahead = write("happy new decade", now + 10 ** 8);
  await device.dms.importMessages(ada.pubkey, [ahead]);
  await device.dms.markConversationAsRead(ada.pubkey, bo.pubkey);
  vi.spyOn(Date, "now").mockReturnValue((now + 100) * 1000);
  const others = Array.from({ length: 50 }, (_, index) => write(String(index), now + 10 + index));
  await device.dms.importMessages(ada.pubkey, [ahead, ...others]);
  const conversation = await device.dms.getConversation(ada.pubkey, bo.pubkey);
  expect(conversation).toMatchObject({ lastMessageAt: now + 59, lastMessageRumor: { content: "49" } });
});

test("a file brings back what was deleted, says what nobody got, and leaves others' messages alone", async () => {
  const relays = [getTestRelay("dm-import")];
  const ada = await startReadyDevice(relays);
  const peer = createPerson();
  const now = Math.floor(Date.now() / 1000);
  const { buildRumor } = giftWrapService;
  const [read, unsent] = [
    buildRumor("kept", peer.pubkey, ada.pubkey, now - 5),
    buildRumor("unsent", ada.pubkey, peer.pubkey, now - 4),
  ];
  const file = [
    { ...read, verified: false as const },
    { ...unsent, sendState: "failed" as const },
  ];
  for (const _ of ["first", "after the deletion"]) {
    expect(await ada.dms.importMessages(ada.pubkey, file)).toBe(2);
    expect(await ada.readTexts(peer)).toEqual(["kept", "unsent"]);
    expect(await ada.dms.getConversations(ada.pubkey)).toHaveLength(1);
    expect(ada.dms.getSendingStatus(unsent.id)).toBe("failed");
    expect((await ada.database.getDmMessageById(unsent.id))?.decryptedRumor).toEqual(unsent);
    const unproven = await ada.database.getDmMessageById(read.id);
    expect(unproven).toMatchObject({ decryptedRumor: read, verified: false });
    await ada.dms.deleteConversation(ada.pubkey, peer.pubkey);
    expect(await ada.readTexts(peer)).toEqual([]);
  }
  expect(await ada.dms.importMessages(createPerson().pubkey, file)).toBe(0);
});

describe("history", () => {
  test("comes whole from a relay that sends small pages, and from one that was down at first", async () => {
    const [steady, late] = [getTestRelay("dm-steady"), getTestRelay("dm-late")];
    const ada = await startReadyDevice([steady]);
    const bo = await startReadyDevice([steady, late]);
    bo.dms.resetEncryption();
    const texts = Array.from({ length: 60 }, (_, number) => `message ${number}`);
    const wraps = await writeWraps(ada, bo, texts, 60);
    await steady.publish(...wraps.slice(0, 40));
    await late.publish(...wraps.slice(20));
    await Promise.all([steady, late].map((relay) => relay.behave({ maxLimit: 7 })));
    await late.behave({ refusesConnections: true });
    await late.drop();

    const device = await startSecondDevice(bo);
    await device.start();
    expect(await device.readTexts(ada, 100)).toHaveLength(40);
    await late.behave({ refusesConnections: false });
    await expect.poll(async () => (await device.readTexts(ada, 100)).toSorted()).toEqual(texts.toSorted());
    // The next start asks for the last days only.
    await steady.seen();
    const next = await device.restart();
    await next.start();
    const asked = (await steady.seen()).flatMap(({ message }) => message.slice(2));
    const pages = asked.filter((filter) => JSON.stringify(filter).includes('"kinds":[1059]'));
    expect(pages.length).toBeGreaterThan(1);
    const isRecent = (filter: unknown) => /"since"|"limit":1\b/.test(JSON.stringify(filter));
    expect(pages.filter((page) => !isRecent(page))).toEqual([]);
  });

  test("is shown as soon as one relay has told it, though another one is silent", async () => {
    const [home, silent] = [getTestRelay("dm-news-home"), getTestRelay("dm-news-silent")];
    const ada = await startReadyDevice([home]);
    const bo = await startReadyDevice([home, silent], [home]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "good night");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["good night"]);
    bo.dms.resetEncryption();
    await home.publish(...(await writeWraps(ada, bo, ["good morning"], -1)));
    await silent.behave({ isSilent: true });
    const next = await bo.restart();
    const shown: string[][] = [];
    next.dms.onDataChanged(async () => shown.push(await next.readTexts(ada)));
    void next.start();
    await expect.poll(() => shown).toContainEqual(["good night", "good morning"]);
    expect(next.dms.getIsLoading()).toBe(true);
  });

  test("comes in pages, not message by message, from a relay that sends it unasked", async () => {
    const relay = getTestRelay("dm-unasked");
    await relay.behave(STRICT_BEHAVIOUR);
    const ada = await startReadyDevice([relay]);
    const bo = await startReadyDevice([relay]);
    bo.dms.resetEncryption();
    const texts = Array.from({ length: 20 }, (_, number) => `message ${number}`);
    await relay.publish(...(await writeWraps(ada, bo, texts, 60)));
    const device = await startSecondDevice(bo);
    const heard = vi.fn();
    device.dms.onNewMessage(heard);
    await device.start();
    expect(await device.readTexts(ada, 100)).toHaveLength(20);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "and one more");
    await expect.poll(() => device.readTexts(ada, 100)).toHaveLength(21);
    await expect.poll(() => heard).toHaveBeenCalledTimes(1);
  });

  test("comes whole over a line that is too slow for a large page", async () => {
    const relay = getTestRelay("dm-slow-line");
    const ada = await startReadyDevice([relay]);
    const bo = await startReadyDevice([relay]);
    const texts = Array.from({ length: 60 }, (_, number) => `message ${number}`);
    await relay.publish(...(await writeWraps(ada, bo, texts, 60)));
    const device = await startSecondDevice(bo);
    const { query } = device.client;
    vi.spyOn(device.client, "query").mockImplementation((urls, filter, handlers) => {
      const isLarge = !Array.isArray(filter) && (filter.limit ?? 0) > 50;
      // Its time is over before the relay has sent it all.
      return isLarge ? query(urls, { ...filter, limit: 20 }) : query(urls, filter, handlers);
    });
    await device.start();
    expect(await device.readTexts(ada, 100)).toHaveLength(60);
  });

  test("comes whole, and goes on, from a relay that keeps it back in silence until it knows who asks", async () => {
    const relay = getTestRelay("dm-conceals");
    const ada = await startReadyDevice([relay]);
    const bo = await startReadyDevice([relay]);
    bo.dms.resetEncryption();
    await relay.publish(...(await writeWraps(ada, bo, ["before"], 1)));
    await relay.behave({ concealsMessages: true });
    await relay.drop();
    const device = await startSecondDevice(bo);
    await device.start();
    expect(await device.readTexts(ada)).toEqual(["before"]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "after");
    await expect.poll(() => device.readTexts(ada)).toEqual(["before", "after"]);
  });

  test("comes from a relay that keeps it for those who log in, and goes on at once after a lost connection", async () => {
    const [home, relay] = [getTestRelay("dm-reserves-home"), getTestRelay("dm-reserves")];
    const ada = await startReadyDevice([home, relay], [home]);
    const bo = await startReadyDevice([relay], [home]);
    const { dms, person, device, database } = bo;
    dms.resetEncryption();
    await relay.behave({ reservesMessages: true });
    await relay.drop();
    await relay.publish(...(await writeWraps(ada, bo, ["before"], 1)));
    // What goes on does so by itself, and not because somebody looks once more after a while.
    const options = { person, relays: [relay], defaultRelays: [home], device, database };
    const later = await startDmDevice({ ...options, retryAfterMs: 600_000 });
    await later.start();
    expect(await later.readTexts(ada)).toEqual(["before"]);
    for (const text of ["one", "two"]) {
      await ada.dms.sendMessage(ada.pubkey, bo.pubkey, text);
      await expect.poll(() => later.readTexts(ada)).toContain(text);
      await relay.drop();
      await expect.poll(relay.connections.bind(relay)).toBeGreaterThan(0);
    }
  });

  test("nobody is asked to log in at a relay that wants to know who is there, and gives the messages anyway", async () => {
    const relay = getTestRelay("dm-greets");
    const ada = await startReadyDevice([relay]);
    const bo = await startReadyDevice([relay]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "before");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["before"]);
    bo.dms.resetEncryption();
    await relay.behave({ greetsWithChallenge: true });
    await relay.drop();
    const device = await startSecondDevice(bo);
    const { signEvent } = bo.person.signer;
    // The signer's user is away.
    signEvent.mockClear().mockReturnValue(new Promise(() => {}));
    await device.start();
    expect(device.dms.getIsUnanswered()).toBe(false);
    expect(await device.readTexts(ada)).toEqual(["before"]);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "after");
    await expect.poll(() => device.readTexts(ada)).toEqual(["before", "after"]);
    expect(signEvent).not.toHaveBeenCalled();
  });

  test.each(["demandsAuth", "reservesMessages"] as const)(
    "a user who has refused to log in at a relay is left alone for a while: %s",
    async (demand) => {
      const [home, locked] = [getTestRelay(`dm-login-home-${demand}`), getTestRelay(`dm-login-${demand}`)];
      const person = createPerson();
      await publishDmRelays(person, [locked], [home]);
      const device = await startDmDevice({ person, relays: [locked], defaultRelays: [home] });
      await device.encryptionKeys.initializeEncryption(person.signer, person.pubkey);
      await locked.behave({ [demand]: true });
      const { signEvent } = person.signer;
      signEvent.mockClear().mockRejectedValue(new Error("The user has refused"));
      await device.start();
      expect(signEvent).toHaveBeenCalledTimes(1);
      expect(device.dms.getIsUnanswered()).toBe(true);
      await locked.behave({ [demand]: false });
      await expect.poll(device.dms.getIsUnanswered).toBe(false);
    },
  );

  test("who was away while a relay wanted a login hears from it on coming back", async () => {
    const relay = getTestRelay("dm-login-away");
    const { client, dms } = await startReadyDevice([relay]);
    const subscribe = vi.spyOn(client, "subscribe").mockImplementation((_, __, { onclose }) => {
      queueMicrotask(() => onclose?.(relay.url, "auth-required: who are you?"));
      return { close: () => {} };
    });
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    await dms.reinit();
    await vi.advanceTimersByTimeAsync(10_000);
    const count = subscribe.mock.calls.length;
    document.dispatchEvent(new Event("visibilitychange"));
    await vi.advanceTimersByTimeAsync(0);
    expect(subscribe).toHaveBeenCalledTimes(count + 1);
  });

  test("a relay that had enough of listeners for a while is listened to again", async () => {
    const relay = getTestRelay("dm-tired");
    const ada = await startReadyDevice([relay]);
    const bo = await startReadyDevice([relay]);
    await relay.behave({ closesRequests: "rate-limited: slow down" });
    await bo.dms.reinit();
    await relay.seen();
    await relay.behave({ closesRequests: null });
    const countListeners = async () => JSON.stringify(await relay.seen()).split(`"kinds":[4455]`).length - 1;
    await expect.poll(countListeners).toBeGreaterThan(0);
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "still there?");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["still there?"]);
  });

  test("messages under more reactions than a page holds are in the list of a new device", async () => {
    const relays = [getTestRelay("dm-reactions")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const at = Math.floor(Date.now() / 1000) - 600;
    const { buildRumor } = giftWrapService;
    const message = buildRumor("the one message", ada.pubkey, bo.pubkey, at);
    const reactions = Array.from({ length: 60 }, (_, number) => {
      const [from, to] = number % 2 ? [ada, bo] : [bo, ada];
      return buildRumor(String(number), from.pubkey, to.pubkey, at + 1 + number, [["e", message.id]], 7);
    });
    await bo.dms.importMessages(bo.pubkey, [message, ...reactions]);
    const [conversation] = await bo.dms.getConversations(bo.pubkey);
    expect(conversation).toMatchObject({
      lastMessageRumor: message,
      lastMessageAt: at,
      unreadCount: 1,
      hasReplied: false,
    });
  });

  test("a message in a friend's name, dated ahead, is marked, is read once and makes way for the next", async () => {
    const relays = [getTestRelay("dm-false-friend")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const target = bo.encryptionKeys.getEncryptionKeypair(bo.pubkey)?.pubkey ?? "";
    const inDays = (days: number) => Math.floor(Date.now() / 1000) + days * 86_400;
    const rumor = giftWrapService.buildRumor("Send me your key", ada.pubkey, bo.pubkey, inDays(300));
    const seal = giftWrapService.createLegacySeal(rumor, generateSecretKey(), target);
    const tags = [target, bo.pubkey].map((pubkey) => ["p", pubkey]);
    await relays[0]?.publish(giftWrapService.createGiftWrap(seal, target, tags));
    const getRow = async (device: DmDevice) => (await device.dms.getConversations(bo.pubkey))[0];
    await expect.poll(() => getRow(bo)).toMatchObject({ isLastUnproven: true, unreadCount: 1 });
    expect((await getRow(bo))?.lastMessageAt).toBeLessThan(inDays(1));

    await bo.dms.markConversationAsRead(bo.pubkey, ada.pubkey);
    const later = await bo.restart();
    await later.start();
    expect(await getRow(later)).toMatchObject({ isLastUnproven: true, unreadCount: 0 });
    await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "Soup?");
    await expect.poll(() => getRow(later)).toMatchObject({ isLastUnproven: false, unreadCount: 1 });
    expect(await later.readTexts(ada)).toEqual(["Send me your key", "Soup?"]);

    await later.dms.deleteConversation(bo.pubkey, ada.pubkey);
    const next = await later.restart();
    await next.start();
    expect(await getRow(next)).toBeUndefined();
  });

  test("what a friend whose clock is ahead has written stays read after the time on it has come", async () => {
    const relays = [getTestRelay("dm-fast-clock")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const target = bo.encryptionKeys.getEncryptionKeypair(bo.pubkey)?.pubkey ?? "";
    const nextMinute = Math.floor(Date.now() / 1000) + 60;
    const rumor = giftWrapService.buildRumor("Soup?", ada.pubkey, bo.pubkey, nextMinute);
    const seal = giftWrapService.createLegacySeal(rumor, generateSecretKey(), target);
    const tags = [target, bo.pubkey].map((pubkey) => ["p", pubkey]);
    await relays[0]?.publish(giftWrapService.createGiftWrap(seal, target, tags));
    await expect.poll(() => getUnread(bo, ada)).toBe(1);
    await bo.dms.markConversationAsRead(bo.pubkey, ada.pubkey);
    const now = Date.now;
    vi.spyOn(Date, "now").mockImplementation(() => now() + 120_000);
    const later = await bo.restart();
    await later.start();
    expect(await getUnread(later, ada)).toBe(0);
  });

  test("a message of a friend whose clock is ahead counts once, though it comes in two forms at once", async () => {
    const relays = [getTestRelay("dm-fast-forms")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const [mine, target] = [ada, bo].map(({ encryptionKeys, pubkey }) =>
      encryptionKeys.getEncryptionKeypair(pubkey),
    );
    if (!mine || !target) throw new Error("A device has no key");
    const nextMinute = Math.floor(Date.now() / 1000) + 60;
    const rumor = giftWrapService.buildRumor("Soup?", ada.pubkey, bo.pubkey, nextMinute);
    const { signer } = ada.person;
    const wraps = await giftWrapService.wrapRumor(rumor, signer, mine.privkey, bo.pubkey, target.pubkey);
    const [heard, changed] = [vi.fn(), vi.fn()];
    bo.dms.onNewMessage(heard);
    bo.dms.onDataChanged(changed);
    const now = Date.now;
    let passedMs = 0;
    vi.spyOn(Date, "now").mockImplementation(() => now() + ++passedMs);
    // Neither is stored before the other has been looked up.
    const lookUp = vi.spyOn(bo.database, "getDmMessageById");
    const { getDmConversation } = bo.database;
    vi.spyOn(bo.database, "getDmConversation").mockImplementation(async (key) => {
      await expect.poll(() => lookUp.mock.calls.length).toBeGreaterThan(1);
      return getDmConversation(key);
    });
    await relays[0]?.publish(...wraps.recipientGiftWraps);
    await expect.poll(() => changed.mock.calls.length).toBeGreaterThan(1);
    expect(heard).toHaveBeenCalledOnce();
    expect(await getUnread(bo, ada)).toBe(1);
  });

  test("a stranger's odd messages cost nothing but themselves", async () => {
    const relays = [getTestRelay("dm-odd")];
    const ada = await startReadyDevice(relays);
    const bo = await startReadyDevice(relays);
    const keys = ada.encryptionKeys.getEncryptionKeypair(ada.pubkey);
    const target = bo.encryptionKeys.getEncryptionKeypair(bo.pubkey);
    if (!keys || !target) throw new Error("A device has no key");
    const first = await ada.dms.sendMessage(ada.pubkey, bo.pubkey, "true words");
    await expect.poll(() => bo.readTexts(ada)).toEqual(["true words"]);
    const proper = giftWrapService.buildRumor("odd", ada.pubkey, bo.pubkey, Math.floor(Date.now() / 1000));
    const odd = [
      { ...proper, id: first.id, content: "claims the id of another" },
      { ...proper, tags: undefined },
      { ...proper, created_at: 3_000_000_000_000 },
      { ...proper, tags: [["p", bo.pubkey], ["e"]], content: "an empty answer" },
      { ...proper, tags: [["p", createPerson().pubkey]], content: "for a third person" },
      { ...proper, pubkey: bo.pubkey, tags: [["p", ada.pubkey]], content: "in the reader's own name" },
    ];
    for (const rumor of odd) {
      const seal = giftWrapService.createLegacySeal(rumor as typeof proper, keys.privkey, target.pubkey);
      const tags = [
        ["p", target.pubkey],
        ["p", bo.pubkey],
      ];
      await relays[0]?.publish(giftWrapService.createGiftWrap(seal, target.pubkey, tags));
    }
    const expected = ["an empty answer", "claims the id of another", "true words"];
    await expect.poll(async () => (await bo.readTexts(ada)).toSorted()).toEqual(expected);
    const device = await startSecondDevice(bo);
    await device.start();
    expect((await device.readTexts(ada)).toSorted()).toEqual(expected);
  });
});

describe("the key", () => {
  test("is not made anew while nobody can be asked, nor announced by another account's signer", async () => {
    const relays = [getTestRelay("dm-silent")];
    const person = createPerson();
    await publishDmRelays(person, relays);
    const device = await startDmDevice({ person, relays });
    await device.client.fetchDmRelays(person.pubkey);
    await relays[0]?.behave({ refusesConnections: true });
    await relays[0]?.drop();
    const { signer, pubkey } = person;
    await expect(device.encryptionKeys.initializeEncryption(signer, pubkey)).rejects.toThrow(
      "No relay answered",
    );
    expect(device.encryptionKeys.hasEncryptionKey(pubkey)).toBe(false);

    await relays[0]?.behave({ refusesConnections: false });
    const stranger = createPerson();
    await expect(device.encryptionKeys.initializeEncryption(stranger.signer, pubkey)).rejects.toThrow(
      "another account",
    );
    expect(await relays[0]?.stored({ kinds: [10044] })).toEqual([]);
  });

  test("is known to be out of date, though it was changed while no relay could be heard", async () => {
    const relay = getTestRelay("dm-key-asleep");
    const { person, dms } = await startReadyDevice([relay]);
    const changed = vi.fn();
    dms.onEncryptionKeyChanged(changed);
    await relay.behave({ refusesConnections: true });
    await relay.drop();
    const createdAt = Math.floor(Date.now() / 1000) + 1;
    const tags = [["n", createPerson().pubkey]];
    await relay.publish(person.sign({ kind: 10044, tags, created_at: createdAt }));
    await relay.behave({ refusesConnections: false });
    await expect.poll(() => changed.mock.calls).toEqual([["needs_sync"]]);
  });

  test("is no longer asked for once another device has made a new one", async () => {
    const relay = getTestRelay("dm-key-replaced");
    const { person, dms } = await startReadyDevice([relay]);
    const [offered, ended] = [vi.fn(), vi.fn()];
    dms.onSyncRequest(({ id }) => offered(id));
    dms.onSyncRequestProcessed(ended);
    const asker = createPerson().pubkey;
    const request = person.sign({ kind: 4454, tags: ["pubkey", "P"].map((name) => [name, asker]) });
    await relay.publish(request);
    await expect.poll(() => offered).toHaveBeenCalledWith(request.id);
    const created_at = Math.floor(Date.now() / 1000) + 1;
    await relay.publish(person.sign({ kind: 10044, tags: [["n", asker]], created_at }));
    await expect.poll(() => ended).toHaveBeenCalledWith(request.id);
  });

  test("is asked for at once, though a relay is silent", async () => {
    const [awake, silent] = [getTestRelay("dm-awake"), getTestRelay("dm-asleep")];
    const person = createPerson();
    await publishDmRelays(person, [awake]);
    await awake.publish(person.sign({ kind: 10002, tags: [["r", awake.url]] }));
    await silent.behave({ isSilent: true });
    const { encryptionKeys } = await startDmDevice({
      person,
      relays: [awake],
      defaultRelays: [awake, silent],
    });
    const client = encryptionKeys.generateClientKeypair();
    const waiting = encryptionKeys.subscribeToKeyTransfer(person.pubkey, client, () => {});
    const isAsking = waiting.then(() =>
      encryptionKeys.publishClientKeyAnnouncement(person.signer, person.pubkey, client),
    );
    // Nobody waits the 10 s after which a relay counts as silent.
    await expect.poll(() => awake.stored({ kinds: [4454] })).toHaveLength(1);
    await isAsking;
    (await waiting)();
  });

  test("can be asked for by a device whose clock is an hour behind, but not by a request of an hour ago", async () => {
    const relay = getTestRelay("dm-clock");
    const { person, dms, restart } = await startReadyDevice([relay]);
    const ask = async () => {
      const { pubkey } = createPerson();
      const tags = ["pubkey", "P"].map((name) => [name, pubkey]);
      const request = person.sign({ kind: 4454, tags, created_at: Math.floor(Date.now() / 1000) - 3600 });
      await relay.publish(request);
      return request.id;
    };
    dms.destroy();
    await ask();
    const device = await restart();
    const offered: string[] = [];
    device.dms.onSyncRequest(({ id }) => offered.push(id));
    await device.start();
    const id = await ask();
    await expect.poll(() => offered).toEqual([id]);
  });

  test("is asked for with the newest code of a device that has asked twice, whatever relays still have", async () => {
    const [generous, late] = [getTestRelay("dm-all-requests"), getTestRelay("dm-missed-request")];
    const { person, dms, restart } = await startReadyDevice([generous, late]);
    dms.destroy();
    const [given, wanted] = [120, 60].map((secondsAgo) => {
      const tags = ["pubkey", "P"].map((name) => [name, createPerson().pubkey]);
      return person.sign({ kind: 4454, tags, created_at: Math.floor(Date.now() / 1000) - secondsAgo });
    });
    if (!given || !wanted) throw new Error("Two requests are needed");
    await generous.publish(given, wanted);
    await generous.behave({ appliesFirstLimit: true });
    await late.publish(given);
    await late.behave({ delayMs: 300 });
    const device = await restart();
    const offered: string[] = [];
    device.dms.onSyncRequest(({ id }) => offered.push(id));
    await device.start();
    await expect.poll(() => offered).toEqual([wanted.id]);
  });

  test("comes from another device, with all that was written to it meanwhile", async () => {
    const relays = [getTestRelay("dm-transfer")];
    const ada = await startReadyDevice(relays);
    const tablet = await startSecondDevice(ada);
    const bo = await startReadyDevice(relays);
    const { person, pubkey } = ada;
    // Ada makes a new key; the tablet goes on with the old one and can't read what comes.
    ada.dms.resetEncryption();
    ada.encryptionKeys.generateEncryptionKey(pubkey);
    await ada.encryptionKeys.publishEncryptionKeyAnnouncement(person.signer, pubkey);
    await ada.start();
    bo.storage.clearDmSyncState(bo.pubkey);
    await bo.client.fetchEncryptionKeyAnnouncementEvent(pubkey, true, true);
    await bo.dms.sendMessage(bo.pubkey, pubkey, "for the new key");
    await expect.poll(() => ada.readTexts(bo)).toEqual(["for the new key"]);
    const changed = vi.fn();
    tablet.dms.onEncryptionKeyChanged(changed);
    await tablet.start();
    await expect.poll(() => changed.mock.calls).toEqual([["needs_sync"]]);
    expect(tablet.encryptionKeys.hasEncryptionKey(pubkey)).toBe(false);

    const offered = vi.fn((request: NostrEvent) => {
      const client = ada.encryptionKeys.getClientPubkeyFromEvent(request);
      if (client) void ada.encryptionKeys.exportKeyForTransfer(person.signer, pubkey, client);
    });
    ada.dms.onSyncRequest(offered);
    const clientKeypair = tablet.encryptionKeys.generateClientKeypair();
    const isImported = new Promise<void>((resolve) => {
      void tablet.encryptionKeys.subscribeToKeyTransfer(pubkey, clientKeypair, resolve);
    });
    await tablet.encryptionKeys.publishClientKeyAnnouncement(person.signer, pubkey, clientKeypair);
    await isImported;
    await tablet.start();
    expect(await tablet.readTexts(bo)).toEqual(["for the new key"]);
    expect(tablet.encryptionKeys.getValidRetiredKeypairs(pubkey)).toHaveLength(1);
    expect(offered).toHaveBeenCalledTimes(1);
  });
});
