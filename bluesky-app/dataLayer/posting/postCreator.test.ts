/*
 * Runs `PostCreator` against a stubbed network and looks at the calls and records that it sends.
 * Most set-ups answer calls one by one; the last group uses a small server that keeps records, so
 * that a thread can be sent again after its answer was lost. The clock is faked, which makes
 * creation times exact and lets long waits pass at once. Commits read through `getWrites` are also
 * checked for faults.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import type { PostRecord } from "../../core/wire.ts";
import { ANA, connect, faultOf, isValidRecord, type SentCall } from "../../network/api/testKit.ts";
import { computeRecordCid, type IdentityResolver } from "../../network/atproto.ts";
import {
  type NewThread,
  PostCreator,
  type ThreadForm,
  type ThreadPostInput,
  trimPostText,
} from "./postCreator.ts";

interface Write {
  collection: string;
  rkey: string;
  value: PostRecord;
}
const CID = "bafyreidfayvfuwqa7qlnopdjiqrxzs6blmoeu4rujcjtnci5beludirz2a";
const blob = { $type: "blob" as const, ref: { $link: CID }, mimeType: "video/mp4", size: 10 };
/** Fills whatever room it is given. */
const DETAILED_PHOTO = "data:image/png,detailed";
/**
 * A valid post with text alone; a case names just the fields that matter to it.
 */
const post = (input: Partial<ThreadPostInput> = {}): ThreadPostInput => ({
  postText: "Hello",
  images: [],
  video: null,
  external: null,
  quotedRecord: null,
  labels: null,
  ...input,
});
const thread = (posts: ThreadPostInput[], rest: Partial<NewThread> = {}): NewThread => ({
  posts,
  replyTo: null,
  replyRoot: null,
  ...rest,
});

const findBo = async (handle: string): Promise<string | null> =>
  handle === "bo.com" ? "did:plc:bo234567bo234567bo234567" : null;

/**
 * `onCall` sees each call first, and what it leaves undefined gets a default answer. `sent` holds
 * the calls in order, including those that were refused or failed.
 */
function setUp(onCall: (call: SentCall) => Response | undefined = () => undefined, resolveHandle = findBo) {
  const { api, sent } = connect((call) => {
    const answer = onCall(call);
    if (answer) return answer;
    if (call.nsid === "com.atproto.repo.uploadBlob") {
      // The true size of the upload is reported back, so it ends up in the record, where a case
      // can play a server that finds it too big.
      const { size } = call.body as Blob;
      return Response.json({ blob: { ...blob, mimeType: "image/jpeg", size } });
    }
    // Each post asked for is listed as found. Calls without `uris`, such as a commit, get an empty
    // list and a status of success.
    return Response.json({
      posts: call.query.getAll("uris").map((uri) => ({ uri, author: { did: "did:plc:ana" }, record: {} })),
    });
  });
  const identityResolver = { resolveHandle } as IdentityResolver;
  const imageCompressor = {
    compressImage: async (dataUrl: string, maxBytes: number) => {
      // The detailed photo comes out exactly as large as the limit handed in, so the size of its
      // upload shows which limit was in force.
      const size = dataUrl === DETAILED_PHOTO ? maxBytes : 1;
      return { blob: new Blob([new Uint8Array(size)], { type: "image/jpeg" }), width: 4, height: 2 };
    },
  } as unknown as ConstructorParameters<typeof PostCreator>[2];
  const getWrites = () => {
    // Refused commits are included, so a thread that was tried twice yields its writes twice.
    const commits = sent.filter(({ nsid }) => nsid === "com.atproto.repo.applyWrites");
    expect(commits.map(faultOf)).toEqual(commits.map(() => null));
    return commits.flatMap(({ json }) => (json as { writes: Write[] }).writes);
  };
  return { creator: new PostCreator(api, identityResolver, imageCompressor), sent, getWrites };
}

/**
 * One millisecond before a full second, so that the times of a thread's posts have to carry over:
 * 05.999, 06.000, 06.001.
 */
const NOW = new Date("2026-01-02T03:04:05.999Z");

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.stubGlobal("navigator", { languages: ["en-GB"] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

describe("a thread", () => {
  const root = { uri: `at://${ANA}/app.bsky.feed.post/root`, cid: CID };
  const answered = { uri: `at://${ANA}/app.bsky.feed.post/answered`, cid: CID };

  it("is written in one commit, each post with its gates, and names the posts before", async () => {
    const { creator, getWrites } = setUp();
    const listRule = { $type: "app.bsky.feed.postgate#disableRule" as const };
    const { uris, posts } = await creator.createThread(
      thread([post(), post({ postText: "2" }), post({ postText: "3" })], {
        threadgateAllow: [],
        postgateEmbeddingRules: [listRule],
      }),
    );
    expect(posts?.map(({ uri }) => uri)).toEqual(uris);
    const writes = getWrites();
    // The threadgate stands once, beside the first post, while each post has its own postgate. The
    // empty allow list still counts as a rule and is written.
    expect(writes.map(({ collection }) => collection.replace("app.bsky.feed.", ""))).toEqual([
      ...["post", "threadgate", "postgate"],
      ...["post", "postgate"],
      ...["post", "postgate"],
    ]);
    expect(writes.filter(({ value }) => !isValidRecord(value))).toEqual([]);
    const records = writes.filter(({ collection }) => collection.endsWith("post"));
    expect(records.map(({ rkey }) => `at://${ANA}/app.bsky.feed.post/${rkey}`)).toEqual(uris);
    // Sorting changes nothing, so the record keys ascend in the order of the posts.
    expect(uris.toSorted()).toEqual(uris);
    // The first 17 characters reach up to the minutes; what remains are the seconds.
    expect(records.map(({ value }) => value.createdAt.slice(17))).toEqual(["05.999Z", "06.000Z", "06.001Z"]);
    // The identifier of what the server received, not of what we meant to send.
    const [first, second] = await Promise.all(
      records.map(async ({ value }, index) => ({ uri: uris[index], cid: await computeRecordCid(value) })),
    );
    // The root stays the first post throughout, while the parent is the post just before.
    expect(records.map(({ value }) => value.reply)).toEqual([
      undefined,
      { root: first, parent: first },
      { root: first, parent: second },
    ]);
  });

  it("that answers a post belongs to that post's thread", async () => {
    const { creator, getWrites } = setUp();
    await creator.createThread(thread([post(), post()], { replyTo: answered, replyRoot: root }));
    // The first reply names the answered post as its parent. For the second just the root is
    // compared: it must be the root handed in, not the first new post.
    const [first, second] = getWrites().map(({ value }) => value.reply);
    expect(first).toEqual({ root, parent: answered });
    expect(second).toMatchObject({ root });
  });

  // Compared by identity further down, where it alone turns the answer of `getRecord` into a 400.
  const gone = { error: "RecordNotFound", message: "Could not locate record" };
  interface Subject {
    isListed?: boolean;
    record?: object;
    viewer?: object;
    status?: number;
  }
  // Each row gives the state of the other post, then the error expected when answering and when
  // quoting it; null means that the thread is written. Missing from the app view is not enough for
  // an error: the record itself must be gone too. A failed lookup doesn't hold the thread back
  // either.
  it.each<[string, Subject, RegExp | null, RegExp | null]>([
    [
      "is deleted",
      { isListed: false, record: gone },
      /replying to has been deleted/,
      /quoting has been deleted/,
    ],
    [
      "is closed",
      { viewer: { replyDisabled: true, embeddingDisabled: true } },
      /no longer reply/,
      /no longer quote/,
    ],
    ["is unknown to the app view so far", { isListed: false, record: { value: {} } }, null, null],
    ["can't be looked up", { status: 502 }, null, null],
    ["is as it was", {}, null, null],
  ])("that answers or quotes a post which %s", async (_, subject, replyFault, quoteFault) => {
    const { isListed = true, record, viewer, status = 200 } = subject;
    const isAnswered = { replyTo: answered, replyRoot: root };
    // Every state is tried twice, with the same post once as the one answered and once as the one
    // quoted.
    for (const [fault, input] of [
      [replyFault, thread([post()], isAnswered)],
      [quoteFault, thread([post({ quotedRecord: answered })])],
    ] as const) {
      const { creator, getWrites } = setUp(({ nsid, query }) => {
        if (nsid === "com.atproto.repo.getRecord") {
          return Response.json(record, { status: record === gone ? 400 : 200 });
        }
        // Just a lookup that includes the answered post gets the state under test. Reading back
        // the new post falls through to the default answer.
        if (!nsid.endsWith("getPosts") || !query.getAll("uris").includes(answered.uri)) return undefined;
        const found = { ...answered, author: { did: ANA }, record: {}, viewer };
        return Response.json({ posts: isListed ? [found] : [] }, { status });
      });
      // Success becomes null and an error its text. The handlers are attached before the clock
      // moves, so a rejection during those 20 seconds is not reported as unhandled.
      const sending = creator.createThread(input).then(() => null, String);
      await vi.advanceTimersByTimeAsync(20_000);
      if (fault) expect(await sending).toMatch(fault);
      else expect(await sending).toBeNull();
      // A fault has to come before the commit, so that nothing of the thread is left behind.
      expect(getWrites()).toHaveLength(fault ? 0 : 1);
    }
  });

  it("needs a post, and the root of what it answers", async () => {
    const { creator, sent } = setUp();
    await expect(creator.createThread(thread([]))).rejects.toThrow("at least one post");
    const rootless = thread([post()], { replyTo: answered });
    await expect(creator.createThread(rootless)).rejects.toThrow("replyRoot is required");
    // Both mistakes are found before a single call goes out.
    expect(sent).toEqual([]);
  });

  it("is not written when it is cancelled during an upload, or when one fails", async () => {
    const controller = new AbortController();
    const images = [{ dataUrl: "data:," }];
    const cancelled = setUp(({ nsid }) => {
      // The signal fires while the upload is under way, and the upload itself still succeeds. It
      // is the cancelled signal alone that must keep the commit from following.
      if (nsid.endsWith("uploadBlob")) controller.abort();
      return undefined;
    });
    const sending = cancelled.creator.createThread(thread([post({ images })], { signal: controller.signal }));
    await expect(sending).rejects.toMatchObject({ name: "AbortError" });
    const refused = setUp(() => new Response("{}", { status: 413 }));
    await expect(refused.creator.createThread(thread([post({ images })]))).rejects.toThrow("413");
    expect([...cancelled.getWrites(), ...refused.getWrites()]).toEqual([]);
  });

  // This server takes uploads of any size and complains only at the commit, as the limit is
  // checked on the record.
  it("has smaller pictures, under the same keys, on a server that takes only those", async () => {
    const { creator, sent, getWrites } = setUp(({ nsid, body }) => {
      if (nsid.endsWith("getRecord")) return Response.json({ error: "RecordNotFound" }, { status: 400 });
      // Finds the first JPEG size of seven digits or more in the body of a commit. Exactly
      // 1,000,000 has seven digits as well, hence the comparison after it.
      const [, size] =
        /"image\/jpeg","size":(\d{7,})/.exec(nsid.endsWith("applyWrites") ? String(body) : "") ?? [];
      if (!size || Number(size) <= 1_000_000) return undefined;
      const message = `Invalid app.bsky.feed.post record: blob too big (maximum 1000000, got ${size}) at $.writes[0].record.embed.images[0].image`;
      return Response.json({ error: "InvalidRequest", message }, { status: 400 });
    });
    const photos = () => thread([post({ images: [{ dataUrl: DETAILED_PHOTO }, { dataUrl: "data:," }] })]);
    await creator.createThread(photos());
    const [refused, written] = getWrites();
    // The same key means that the second commit stands in for the refused one and can't become a
    // second post.
    expect(written?.rkey).toBe(refused?.rkey);
    await creator.createThread(photos());
    const sizes = sent
      .filter(({ nsid }) => nsid.endsWith("uploadBlob"))
      .map(({ body }) => (body as Blob).size);
    // The first thread uploads both pictures, then the large one again at the smaller limit, while
    // the small one is not sent again. The second thread keeps to 1,000,000 from the start, so the
    // creator has remembered the limit.
    expect(sizes).toEqual([2_000_000, 1, 1_000_000, 1_000_000, 1]);
  });

  it("counts as written though the app view doesn't show it", async () => {
    const { creator, sent } = setUp(({ nsid }) =>
      nsid.endsWith("getPosts") ? Response.json({ posts: [] }) : undefined,
    );
    const countReads = () => sent.filter(({ nsid }) => nsid.endsWith("getPosts")).length;
    const sending = creator.createThread(thread([post()]));
    // Digests take real time, whatever the clock of the test says.
    await vi.waitUntil(countReads, { interval: 1 });
    await vi.advanceTimersByTimeAsync(4000);
    expect(await sending).toMatchObject({ uris: [expect.any(String)], posts: null });
    // Five reads without a result, and the thread still counts as sent: its addresses are
    // returned, with null in place of the posts.
    expect(countReads()).toBe(5);
  });
});

describe("a post", () => {
  const images = [{ dataUrl: "data:,", alt: "Cat" }, { dataUrl: "data:," }];
  // The width of 0 stands for a size that isn't known, and the empty alt text for one that wasn't
  // written; both have to be missing from the embed.
  const video = { blob, alt: "", aspectRatio: { width: 0, height: 9 } };
  const external = { url: "https://example.com/", title: "Title", description: "", image: "" };
  const quotedRecord = { uri: `at://${ANA}/app.bsky.feed.post/quoted`, cid: CID, author: {} };

  // Images and video win over a card, while a quote can be joined with one: the type is then
  // `recordWithMedia`, and the last column names its media.
  test.each<[string, Partial<ThreadPostInput>, string | undefined, string?]>([
    ["text only", {}, undefined],
    ["images before a card", { images, external }, "images"],
    ["a video before a card", { video, external }, "video"],
    ["a quote", { quotedRecord }, "record"],
    ["a quote and a card", { quotedRecord, external }, "recordWithMedia", "external"],
  ])("with %s has the right embed", async (_case, input, type, mediaType) => {
    const { creator, getWrites } = setUp();
    await creator.createThread(thread([post({ postText: null, ...input })]));
    const [write] = getWrites();
    expect(write && isValidRecord(write.value)).toBe(true);
    expect(write?.value).toMatchObject({ text: "", facets: [] });
    const embed = write?.value.embed;
    // `&&` passes undefined on, so a post with text alone is expected to have no embed.
    expect(embed?.$type).toBe(type && `app.bsky.embed.${type}`);
    if (mediaType) expect(embed).toMatchObject({ media: { $type: `app.bsky.embed.${mediaType}` } });
  });

  it("says the size of its images, and the size of its video when it is known", async () => {
    const { creator } = setUp();
    const pictures = await creator._prepareImagesEmbed(images);
    expect(pictures?.images).toMatchObject([
      { alt: "Cat", aspectRatio: { width: 4, height: 2 } },
      { alt: "" },
    ]);
    expect(creator._prepareVideoEmbed(video)).toEqual({ $type: "app.bsky.embed.video", video: blob });
  });

  it("does not wait for ever for the picture of its link card", async () => {
    vi.spyOn(console, "warn").mockReturnValue();
    // This fetch never settles, so the card can only come about if the creator gives up by itself
    // within the 20 seconds.
    vi.stubGlobal("fetch", () => new Promise(() => {}));
    const { creator } = setUp();
    const card = creator._prepareExternalEmbed({ ...external, image: "https://example.com/slow.png" });
    await vi.advanceTimersByTimeAsync(20_000);
    expect((await card)?.external).not.toHaveProperty("thumb");
  });

  it("has the facets of the text that is written", async () => {
    const { creator } = setUp();
    const { text, facets } = await creator._buildPostContent(
      post({ postText: "\n \n😀 example.com @bo.com @gone.com  \n" }),
    );
    expect(text).toBe("😀 example.com @bo.com @gone.com");
    // Offsets count UTF-8 bytes: the emoji takes four and the space one, so the link starts at 5
    // and ends at 16, and the mention runs from 17 to 24. The handle that doesn't resolve gets no
    // facet.
    expect(facets.map(({ index }) => [index.byteStart, index.byteEnd])).toEqual([
      [5, 16],
      [17, 24],
    ]);
  });

  // Empty lines go at both ends and are reduced to one in between, but the indent of the first
  // line stays. Windows line ends become plain ones, and a line with just a space and a zero-width
  // space counts as empty.
  test.each([
    ["\n\n  hello  \n\n\n\nworld \n", "  hello  \n\nworld"],
    ["a\n\nb\nc", "a\n\nb\nc"],
    ["a\r\n\r\nb", "a\n\nb"],
    ["a\n \u200b\n\nb", "a\n\nb"],
    [" \n ", ""],
    [null, ""],
  ])("typed as %j reads %j", (typed, written) => {
    expect(trimPostText(typed)).toBe(written);
  });
});

describe("a thread whose answer was lost", () => {
  // Whoever gets no answer waits a moment, to learn whether the page was left.
  beforeEach(() => void vi.useFakeTimers({ now: NOW, toFake: ["Date"] }));

  /** A server that keeps what it is given; the test says what becomes of an answer. */
  function setUpServer() {
    const records = new Map<string, { cid: string; text: string }>();
    // `answers` commits and replies, `loses` commits but fails the call, and `sleeps` fails the
    // call and holds the writes back until `wake`.
    let fate: "answers" | "loses" | "sleeps" = "answers";
    let asleep: (() => Promise<boolean>) | undefined;
    async function commit(writes: (Write & { $type: string })[]): Promise<boolean> {
      const uriOf = ({ collection, rkey }: Write) => `at://${ANA}/${collection}/${rkey}`;
      // A create is refused when its record exists, any other write when its record is missing.
      // One such write refuses the whole batch, and the check comes before the first change, so no
      // batch is half applied.
      const isRefused = writes.some((write) => write.$type.endsWith("#create") === records.has(uriOf(write)));
      if (isRefused) return false;
      for (const write of writes) {
        if (write.$type.endsWith("#delete")) records.delete(uriOf(write));
        else records.set(uriOf(write), { cid: await computeRecordCid(write.value), text: write.value.text });
      }
      return true;
    }
    const { api } = connect(async (call) => {
      if (call.nsid === "com.atproto.repo.applyWrites") {
        const { writes } = call.json as { writes: (Write & { $type: string })[] };
        if (fate === "sleeps") asleep = () => commit(writes);
        else if (!(await commit(writes)))
          return Response.json({ error: "InternalServerError" }, { status: 500 });
        if (fate !== "answers") throw new TypeError("Failed to fetch");
        return Response.json({});
      }
      if (call.nsid === "com.atproto.repo.getRecord") {
        // Reading doesn't depend on `fate`, so after a lost answer the creator can still find out
        // what has arrived.
        const uri = `at://${ANA}/${call.query.get("collection")}/${call.query.get("rkey")}`;
        const found = records.get(uri);
        if (!found) return Response.json({ error: "RecordNotFound" }, { status: 400 });
        return Response.json({ uri, cid: found.cid, value: {} });
      }
      return Response.json({
        posts: call.query.getAll("uris").map((uri) => ({ uri, author: { did: "did:plc:ana" }, record: {} })),
      });
    });
    return {
      creator: new PostCreator(api, {} as IdentityResolver),
      listTexts: () => [...records.values()].map(({ text }) => text),
      meet: (next: typeof fate) => {
        fate = next;
      },
      wake: () => asleep?.(),
    };
  }
  // Sharing the form is what ties a later call to the tries before it. Cases that need a history
  // of their own make their own form.
  const form: ThreadForm = { tries: [] };
  const say = (...texts: string[]) =>
    thread(
      texts.map((postText) => post({ postText })),
      { form },
    );

  it("is there once when it is sent again", async () => {
    const { creator, listTexts, meet } = setUpServer();
    meet("loses");
    await expect(creator.createThread(say("one", "two"))).rejects.toThrow();
    meet("answers");
    await creator.createThread(say("one", "two"));
    expect(listTexts()).toEqual(["one", "two"]);
  });

  it("is known again from what was kept before it went out, when the page has ended meanwhile", async () => {
    const { creator, listTexts, meet } = setUpServer();
    const ended: ThreadForm = { tries: [] };
    let kept = "[]";
    // Copies the tries as they are when the creator calls this. As the second call gets just this
    // copy, it passes only if the copy was taken before the commit and survives JSON.
    const keepTries = async () => {
      kept = JSON.stringify(ended.tries);
    };
    meet("loses");
    await expect(creator.createThread({ ...say("one"), form: ended, keepTries })).rejects.toThrow();
    meet("answers");
    await creator.createThread({ ...say("one"), form: { tries: JSON.parse(kept) } });
    expect(listTexts()).toEqual(["one"]);
  });

  it("bears the time and the mentions of the try that gets through; its images are sent once", async () => {
    let isOnline = false;
    const { creator, sent, getWrites } = setUp(
      ({ nsid }) => {
        if (nsid.endsWith("getRecord")) return Response.json({ error: "RecordNotFound" }, { status: 400 });
        if (!isOnline && nsid.endsWith("applyWrites")) throw new TypeError("Failed to fetch");
        return undefined;
      },
      (handle) => (isOnline ? findBo(handle) : Promise.reject(new TypeError("Failed to fetch"))),
    );
    const later = thread([post({ postText: "@bo.com", images: [{ dataUrl: "data:," }] })], { form });
    await expect(creator.createThread(later)).rejects.toThrow();
    vi.setSystemTime("2026-01-02T09:00:00Z");
    isOnline = true;
    await creator.createThread(later);
    const [first, second] = getWrites();
    // The key stays the same although time and facets differ, so whichever try gets through, there
    // is one post.
    expect(second?.rkey).toBe(first?.rkey);
    expect(second?.value.createdAt).toBe("2026-01-02T09:00:00.000Z");
    expect(second?.value.facets).toHaveLength(1);
    expect(sent.filter(({ nsid }) => nsid.endsWith("uploadBlob"))).toHaveLength(1);
  });

  it("gives way to what the user has made of it since", async () => {
    const { creator, listTexts, meet } = setUpServer();
    meet("loses");
    await expect(creator.createThread(say("one", "two"))).rejects.toThrow();
    meet("answers");
    // The two posts of the lost try are on the server by now; they are removed, and their
    // addresses are reported.
    expect(await creator.createThread(say("uno"))).toMatchObject({ replacedUris: { length: 2 } });
    expect(listTexts()).toEqual(["uno"]);
  });

  it("stays once it was confirmed, whatever is made of its draft later", async () => {
    const { creator, listTexts } = setUpServer();
    const ended: ThreadForm = { tries: [] };
    await creator.createThread({ ...say("one"), form: ended });
    const reopened: ThreadForm = JSON.parse(JSON.stringify(ended));
    // Sending the same text from the reopened draft adds nothing, and the other text after it adds
    // a post without removing the confirmed one.
    await creator.createThread({ ...say("one"), form: reopened });
    await creator.createThread({ ...say("another"), form: reopened });
    expect(listTexts()).toEqual(["one", "another"]);
  });

  it("gives way also when the server takes its time for the first try", async () => {
    const { creator, listTexts, meet, wake } = setUpServer();
    // Nothing is stored yet when the second try goes out, so there is nothing it could find and
    // delete. It has to take a key of the first try, which makes the late batch fail as a whole,
    // `two` included.
    meet("sleeps");
    await expect(creator.createThread(say("one", "two"))).rejects.toThrow();
    meet("loses");
    await expect(creator.createThread(say("uno"))).rejects.toThrow();
    // The keys are taken: the late one is refused.
    expect(await wake()).toBe(false);
    meet("answers");
    // The second try was stored though its answer was lost, so this third one must recognize it
    // and not add another `uno`.
    await creator.createThread(say("uno"));
    expect(listTexts()).toEqual(["uno"]);
  });
});
