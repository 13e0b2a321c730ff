/*
 * Tests the draft service in a real browser, with its IndexedDB, locks and broadcast channels,
 * while relays and signers are played by fakes. Several services opened on one device stand for
 * several tabs: they share a database, a storage and a channel name, but no memory. Gates hold a
 * signer or a relay at a chosen moment, so that a test can look at the state in between. Most
 * expectations come down to two questions: how often publishEvent was called, and what is left in
 * the lists or the database.
 */
import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { beforeEach, expect, test, vi } from "vitest";
import { PublishError } from "../../services/client/publishing.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { createIndexedDbService, type IndexedDbService } from "../../services/database/indexedDbService.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import { createDeviceStore } from "../../services/settings/deviceStore.ts";
import { createTestDevice } from "../../services/settings/testStorage.ts";
import type { PostSendRequest } from "./outbox.ts";
import { createPostDraftService } from "./postDraftService.ts";

const juno = createPerson();
/**
 * The order counts: the test of refused posts expects the error lines in this order.
 */
const RELAYS = ["wss://harbour.example", "wss://pulse.example"];

/** Something that a test lets go on, or fail, when it wants. */
function createGate() {
  // The promise and its switches are apart, so a fake can wait for `passed` while the test decides
  // when to call `open` or `fail`.
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  return { passed: promise, open: () => resolve(), fail: (message: string) => reject(new Error(message)) };
}

function createDraft(changes: Partial<WrittenDraft> = {}): WrittenDraft {
  // The changes come last and so win over the defaults. The text is the same as the content in
  // createRequest, so that draft and request stand for one post.
  return {
    id: "draft",
    pubkey: juno.pubkey,
    status: "draft",
    createdAt: 0,
    updatedAt: 0,
    text: "Soup at eight",
    mentions: [],
    isNsfw: false,
    addClientTag: false,
    isProtectedEvent: false,
    isPoll: false,
    pollCreateData: { isMultipleChoice: false, options: ["", ""], relays: [] },
    isAnonymous: false,
    additionalRelayUrls: [],
    postTargetItems: [],
    minPow: 0,
    imetaTags: {},
    customEmojis: {},
    ...changes,
  };
}

function createRequest(changes: Partial<PostSendRequest> = {}): PostSendRequest {
  // The id is that of createDraft, so sending this request takes the place of a saved draft. Two
  // default requests have the same words and count as one post.
  return {
    id: "draft",
    pubkey: juno.pubkey,
    signer: juno.signer,
    draftEvent: { kind: 1, content: "Soup at eight", tags: [], created_at: 1_700_000_000 },
    minPow: 0,
    publishOptions: {},
    ...changes,
  };
}

let database: IndexedDbService;
let device: ReturnType<typeof createTestDevice>;
/** What happens when relays send a post back. */
let returnEvent = () => {};
let publishEvent: ReturnType<typeof vi.fn<(urls: string[], event: NostrEvent) => Promise<void>>>;

/**
 * Keeps the latest callback instead of watching relays; a test calls returnEvent when the relays
 * are to show the event.
 */
const awaitQuorum = (_urls: string[], _id: string, onQuorum: () => void) => {
  returnEvent = onQuorum;
  return () => {};
};

/** A tab of the browser. All of them share what the device keeps. */
function openTab(changes: Partial<IndexedDbService> = {}) {
  // The changes replace single database methods, to play a device that refuses. The client has
  // juno's pubkey, so her posts count as its own and need no one-off signer.
  return createPostDraftService({
    database: { ...database, ...changes },
    client: { pubkey: juno.pubkey, determineTargetRelays: async () => RELAYS, publishEvent, awaitQuorum },
    threads: { addRepliesToThread: vi.fn() },
    device: createDeviceStore(device.storage),
    channel: new BroadcastChannel(`posts ${deviceName}`),
  });
}

/**
 * openTab reads this name when it is called, which is after beforeEach has set it.
 */
let deviceName = "";
// A new name gives each test its own database and channel, so entries and messages of one test
// don't reach the next. By default the relays take what they are sent.
beforeEach(() => {
  deviceName = crypto.randomUUID();
  database = createIndexedDbService({ name: deviceName });
  device = createTestDevice();
  publishEvent = vi.fn(async () => {});
});

test("while a post is being signed nobody can delete, open or send it again", async () => {
  const tab = openTab();
  const gate = createGate();
  const signer = {
    signEvent: async (draft: EventTemplate) => {
      await gate.passed;
      return juno.sign(draft);
    },
  };
  await tab.saveDraft(createDraft({ parentEventCoordinate: "https://vane.example" }));
  const runs = vi.fn();
  tab.listenRuns(runs);
  const sending = tab.send(createRequest({ signer }));
  // The draft is still stored, but its run has begun, so the lists, the counts and the search by
  // parent must all pass over it.
  expect(tab.list(juno.pubkey)).toEqual([]);
  expect(tab.countByStatus(juno.pubkey).draft).toBe(0);
  expect(tab.findDraftForParent(juno.pubkey, "https://vane.example")).toBeUndefined();
  await tab.delete("draft");
  // The outbox hands back the run that it already has for this id. A second run would sign and
  // publish the post twice.
  expect(tab.send(createRequest())).toBe(sending);
  gate.open();
  await sending;
  expect(publishEvent).toHaveBeenCalledOnce();
  expect(runs).toHaveBeenCalledOnce();
  expect(await database.getAllPostDrafts()).toEqual([]);
});

test.each([
  ["refuses", { signEvent: () => Promise.reject(new Error("no")) }],
  ["works for somebody else", createPerson().signer],
])("a signer that %s leaves the draft as it was", async (_, signer) => {
  // The first signer throws; the second signs with another key, which the outbox notices by the
  // event's pubkey. Both happen before the pending post is stored, so nothing has replaced the
  // draft.
  const tab = openTab();
  await tab.saveDraft(createDraft());
  // What `send` returns settles without failing even when the post fails, so the error is caught
  // from the run's own promise. Listeners are called as the run starts, so this has to come before
  // `send`.
  const failure = new Promise((resolve) => tab.listenRuns(({ promise }) => promise.catch(resolve)));
  await tab.send(createRequest({ signer }));
  expect(await failure).toBeInstanceOf(Error);
  expect(publishEvent).not.toHaveBeenCalled();
  expect(tab.list(juno.pubkey, "draft")).toHaveLength(1);
});

test("what relays refuse waits with their reasons, and goes out as the same event", async () => {
  const tab = openTab();
  publishEvent.mockRejectedValueOnce(new AggregateError(RELAYS.map((url) => new Error(`${url}: full`))));
  await tab.send(createRequest());
  const [failed] = tab.list(juno.pubkey, "failed");
  expect(failed).toMatchObject({ error: "wss://harbour.example: full\nwss://pulse.example: full" });

  // Not before the user wants it.
  const later = openTab();
  // For a failed entry this only waits for relays to show the event, so the number of calls stays
  // at one.
  await later.resumePending(juno.pubkey);
  expect(publishEvent).toHaveBeenCalledOnce();
  await later.retry("draft");
  await vi.waitFor(() => expect(later.list(juno.pubkey)).toEqual([]));
  // Relays and signed event were stored with the entry, so the retry passes the same arguments
  // instead of choosing and signing anew.
  expect(publishEvent.mock.calls[1]).toEqual(publishEvent.mock.calls[0]);
  // The first tab had no part in the retry. It hears the id on the channel and then reads that the
  // entry is gone.
  await vi.waitFor(() => expect(tab.list(juno.pubkey)).toEqual([]));
});

test("a failed post that relays show later was sent", async () => {
  const tab = openTab();
  // The second argument says that the event may be out in spite of the error; markFailed copies it
  // to the entry.
  publishEvent.mockRejectedValueOnce(new PublishError([new Error("publish timed out")], true));
  await tab.send(createRequest());
  expect(tab.list(juno.pubkey, "failed")).toMatchObject([{ mayBeOut: true }]);
  // The entry is still failed and holds the same event, so the callback treats it as sent and
  // removes it.
  returnEvent();
  await vi.waitFor(() => expect(tab.list(juno.pubkey)).toEqual([]));
  expect(await tab.getState("draft")).toBe("taken");
});

test("a post that the page's end has interrupted goes on with the next page, once in all tabs", async () => {
  // An answer that never comes, as when the page ends while it waits for the relays.
  publishEvent.mockReturnValueOnce(new Promise(() => {}));
  const closed = openTab({ putPostDraft: (entry) => database.putPostDraft(entry) });
  // This run never ends and so never gives its turn back. Turns are named after the post's id
  // alone, so an id of its own keeps it from blocking the tests that use "draft".
  const sending = closed.send(createRequest({ id: `lost ${deviceName}` }));
  await vi.waitFor(() => expect(publishEvent).toHaveBeenCalledOnce());
  // The end of a page frees its turn, which this test can't do: the next page finds the entry under another id.
  const [entry] = await database.getAllPostDrafts();
  if (!entry) throw new Error("The post was not stored before it was sent");
  await database.deletePostDraft(entry.id);
  await database.putPostDraft({ ...entry, id: "draft" });

  // Both tabs find the pending entry. The one whose turn comes first publishes it; the other looks
  // again on its own turn and finds it sent.
  const tabs = [openTab(), openTab()];
  await Promise.all(tabs.map((tab) => tab.resumePending(juno.pubkey)));
  await vi.waitFor(async () => expect(await database.getAllPostDrafts()).toEqual([]));
  // One call from the interrupted page and one from the two tabs together.
  expect(publishEvent).toHaveBeenCalledTimes(2);
  expect(publishEvent.mock.calls[1]).toEqual(publishEvent.mock.calls[0]);
  // Can't be awaited, since it never settles.
  void sending;
});

test("a post that a closed tab has left goes on in the tab that stays open", async () => {
  const open = openTab();
  await open.init();
  const signedEvent = juno.sign({ kind: 1, content: "Soup at eight", tags: [], created_at: 1_700_000_000 });
  const { id, pubkey } = createDraft();
  const times = { createdAt: 0, updatedAt: 0 };
  await database.putPostDraft({ id, pubkey, ...times, status: "pending", signedEvent, targetRelays: RELAYS });
  // A channel doesn't deliver to the object that posts, so a separate one plays the closed tab.
  // The entry has to be stored before the message, because the open tab reads it on hearing the
  // id.
  new BroadcastChannel(`posts ${deviceName}`).postMessage(id);
  await vi.waitFor(async () => expect(await database.getAllPostDrafts()).toEqual([]));
  expect(publishEvent.mock.calls[0]?.[1]).toEqual(signedEvent);
});

// While the first tab signs, the device still holds a draft, so the second sees "busy". Once the
// signed post is stored or sent, the id is "taken".
test.each([
  ["signing", "busy"],
  ["publishing", "taken"],
  ["done", "taken"],
])("a second tab that submits the same draft while the first is %s posts nothing", async (moment, state) => {
  const [first, second] = [openTab(), openTab()];
  await first.saveDraft(createDraft());
  await second.init();
  const gate = createGate();
  const signer = {
    signEvent: async (draft: EventTemplate) => {
      if (moment === "signing") await gate.passed;
      return juno.sign(draft);
    },
  };
  if (moment === "publishing") publishEvent.mockImplementation(() => gate.passed);
  const sending = first.send(createRequest({ signer }));
  if (moment === "publishing") await vi.waitFor(() => expect(publishEvent).toHaveBeenCalled());
  if (moment === "done") await sending;
  expect(await second.getState("draft")).toBe(state);
  // Asked for before the gate opens, so that it queues behind the first tab. On its turn it finds
  // the same words already sent and ends without publishing.
  const repeated = second.send(createRequest());
  gate.open();
  await Promise.all([sending, repeated]);
  expect(publishEvent).toHaveBeenCalledOnce();
  expect(second.list(juno.pubkey)).toEqual([]);
});

test("a slow device isn't taken for another tab that sends the draft", async () => {
  const tab = openTab();
  await tab.saveDraft(createDraft());
  const gate = createGate();
  // The next request for a lock gets no answer until the gate opens, yet getState has to answer
  // before that: silence must not be read as "busy".
  const request = vi.spyOn(navigator.locks, "request").mockImplementationOnce(() => gate.passed);
  expect(await tab.getState("draft")).toBe("free");
  gate.open();
  request.mockRestore();
});

test("two tabs that send one draft with different words at the same moment lose neither", async () => {
  const tabs = [openTab(), openTab()];
  const draftEvent = { kind: 1, tags: [], created_at: 1_700_000_000 };
  await Promise.all(
    tabs.map((tab, index) =>
      tab.send(createRequest({ draftEvent: { ...draftEvent, content: `Words of tab ${index}` } })),
    ),
  );
  // Tab 0 asks first and sends under the shared id. Tab 1 then finds that id sent with other
  // words, and signs its own under a new id.
  const contents = publishEvent.mock.calls.map(([, { content }]) => content);
  expect(contents).toEqual(["Words of tab 0", "Words of tab 1"]);
});

test("words that another tab was faster with stay a draft when their signer refuses", async () => {
  const [first, second] = [openTab(), openTab()];
  await first.saveDraft(createDraft({ text: "First" }));
  // Both drafts have one id, so this one replaces "First" on the device. `send` picks up the tab's
  // draft at once, before the other tab's post can take its place.
  await second.saveDraft(createDraft({ text: "Second" }));
  const signer = { signEvent: () => Promise.reject(new Error("no")) };
  const draftEvent = { kind: 1, tags: [], created_at: 1_700_000_000, content: "Second" };
  await Promise.all([first.send(createRequest()), second.send(createRequest({ signer, draftEvent }))]);
  expect(publishEvent).toHaveBeenCalledOnce();
  // The refused signature comes after the first tab's post has used up the id, so the draft is put
  // back under a new one.
  expect(second.list(juno.pubkey)).toMatchObject([{ status: "draft", text: "Second" }]);
});

test("a device that keeps nothing doesn't keep a post from the relays", async () => {
  const refuse = () => Promise.reject(new Error("database not initialized"));
  const tab = openTab({
    putPostDraft: refuse,
    deletePostDraft: refuse,
    getPostDraft: refuse,
    getAllPostDrafts: refuse,
  });
  // Without the option a save has to fail openly, so that nobody believes the text was stored.
  await expect(tab.saveDraft(createDraft())).rejects.toThrow();
  await tab.saveDraft(createDraft(), { canStayInMemory: true });
  const failed = vi.fn();
  tab.listenRuns(({ promise }) => promise.catch(failed));
  // The outbox only warns when the device refuses to keep or remove the post, so the run goes on
  // to the relays and ends well.
  await tab.send(createRequest());
  expect(publishEvent).toHaveBeenCalledOnce();
  expect(failed).not.toHaveBeenCalled();
  expect(tab.list(juno.pubkey)).toEqual([]);
});

test("a text kept without being asked for shows up only if the page has ended", async () => {
  const tab = openTab();
  await tab.keepUnasked(createDraft());
  expect(tab.list(juno.pubkey)).toEqual([]);
  // Stands for the next page: it knows nothing of the first tab's memory and shows what the
  // database holds.
  const next = openTab();
  await next.init();
  expect(next.list(juno.pubkey)).toHaveLength(1);
  await tab.restore("draft", undefined);
  expect(await database.getAllPostDrafts()).toEqual([]);
});

test("a text that is also kept without being asked for while the user saves it shows up", async () => {
  const tab = openTab();
  // Both start at once for the same id. Whichever is done last, the text kept unasked must not
  // hide what the user has saved.
  await Promise.all([tab.saveDraft(createDraft()), tab.keepUnasked(createDraft())]);
  expect(tab.list(juno.pubkey)).toHaveLength(1);
});
