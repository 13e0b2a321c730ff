import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPerson } from "../client/testClient.ts";
import { DEFAULT_BLOSSOM_SERVERS } from "../constants/urls.ts";
import { createMediaUploadService, type MediaUploadServiceDeps } from "./mediaUploadService.ts";
import { ask } from "./uploads/uploadRequests.ts";

// Only browsers have what tells of the progress.
vi.mock(import("./uploads/sendWatched.ts"), () => ({
  sendWatched: (url, { method, headers }, { signal }) => ask(url, { method, headers }, { signal }),
}));

type Answer = () => Response | Promise<Response>;

const HASH = "ab".repeat(32);
const person = createPerson();
const file = new File(["a film"], "a.mp4", { type: "video/mp4" });
const silence: Answer = () => new Promise(() => {});
const fail: Answer = () => Promise.reject(new TypeError("Failed to fetch"));
const refuse =
  (status: number, body = "", headers = {}): Answer =>
  () =>
    new Response(body, { status, headers });
const take =
  (url: unknown): Answer =>
  () =>
    Response.json({ url, sha256: HASH, nip94: [["m", "video/webm"], ["alt"]] });

let requests: string[] = [];

beforeEach(() => {
  requests = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** With a pretended clock. */
async function passTimeUntil(end: Promise<unknown> | undefined): Promise<void> {
  const isOver = vi.fn();
  end?.then(isOver, isOver);
  while (isOver.mock.calls.length === 0) {
    await vi.advanceTimersByTimeAsync(1000);
    await new Promise((resolve) => setImmediate(resolve));
  }
}

/** Servers by the first letter of their name; whatever isn't named succeeds. */
function createTestService(answers: Record<string, Answer>, changes: Partial<MediaUploadServiceDeps> = {}) {
  vi.stubGlobal("fetch", (input: URL | string, { method = "GET", signal, headers }: RequestInit = {}) => {
    const url = new URL(input);
    const name = `${method} ${url.hostname[0]}${url.pathname}`;
    requests.push(name);
    if (method === "PUT") expect(new Headers(headers).get("authorization")).toMatch(/^Nostr [\w+/]+=*$/);
    const answer =
      answers[name] ?? (method === "PUT" ? take(`https://${url.hostname}/${HASH}.mp4`) : refuse(200));
    return new Promise<Response>((resolve, reject) => {
      signal?.addEventListener("abort", () => reject(signal.reason));
      Promise.resolve(answer()).then(resolve, reject);
    });
  });
  const client: MediaUploadServiceDeps = {
    pubkey: person.pubkey,
    signer: person.signer,
    fetchBlossomServerList: async () => ["https://a.example/", "https://b.example/x/", "https://c.example/"],
    changeOwnEvent: vi.fn(),
    determineTargetRelays: async () => [],
    publishEvent: vi.fn(async () => {}),
    signHttpAuth: async () => "",
    updateBlossomServerListEventCache: vi.fn(),
    ...changes,
  };
  return { service: createMediaUploadService(client), client };
}

test("the next server is tried, the others get a copy, and the file is known afterwards", async () => {
  const { service } = createTestService({ "HEAD a/upload": refuse(401), "HEAD b/upload": refuse(404) });
  const percents: number[] = [];
  const result = await service.upload(file, {
    fallbackBlossomServer: "https://d.example/",
    onProgress: (percent) => percents.push(percent),
  });
  expect(requests).toEqual(["HEAD a/upload", "HEAD b/upload", "PUT b/upload", "PUT c/mirror"]);
  expect([percents[0], ...percents.slice(-2)]).toEqual([0, 80, 100]);
  const url = `https://b.example/${HASH}.mp4`;
  expect(result).toEqual({
    url,
    tags: [
      ["m", "video/webm"],
      ["url", url],
      ["size", "6"],
      ["x", HASH],
    ],
  });
  expect(service.getImetaTagByUrl(url)).toEqual([
    "imeta",
    "m video/webm",
    `url ${url}`,
    "size 6",
    `x ${HASH}`,
  ]);
});

test.each([
  { name: "its status", answer: refuse(413), message: "c.example (413): File is too large" },
  {
    name: "a page in place of words",
    answer: refuse(413, "\r\n<html><title>413 Request Entity Too Large</title></html>"),
    message: "c.example (413): File is too large",
  },
  {
    name: "its own words",
    answer: refuse(400, '{"message":" No films on Sundays "}'),
    message: "c.example (400): No films on Sundays",
  },
  { name: "an answer without an address", answer: take("undefined"), message: "No url found" },
  { name: "an address that is a script", answer: take("javascript:1"), message: "No url found" },
])("when nobody takes the file, the last server's reason is told: $name", async ({ answer, message }) => {
  const { service } = createTestService({
    "PUT a/upload": refuse(500),
    "PUT b/upload": take(undefined),
    "PUT c/upload": answer,
  });
  await expect(service.upload(file)).rejects.toThrow(message);
});

test("a server whose refusal to be asked beforehand can't be read still gets the file", async () => {
  const { service } = createTestService(
    { "HEAD a/upload": fail },
    { fetchBlossomServerList: async () => ["https://a.example/"] },
  );
  await expect(service.upload(file)).resolves.toHaveProperty("url", `https://a.example/${HASH}.mp4`);
});

test.each(["HEAD a/upload", "PUT a/upload", "PUT c/mirror"])(
  "an upload can be stopped while %s is without an answer",
  async (silent) => {
    const { service } = createTestService({ [silent]: silence });
    const controller = new AbortController();
    const onProgress = vi.fn();
    const uploading = service.upload(file, { signal: controller.signal, onProgress });
    await vi.waitFor(() => expect(requests).toContain(silent));
    controller.abort();
    await expect(uploading).rejects.toThrow("Upload aborted");
    expect(onProgress).not.toHaveBeenCalledWith(100);
    expect(service.getImetaTagByUrl(`https://a.example/${HASH}.mp4`)).toBeUndefined();
    expect(requests).not.toContain("HEAD b/upload");
  },
);

test("a server that never copies holds nobody up", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { service } = createTestService({ "PUT b/mirror": silence });
  const uploading = service.upload(file);
  await vi.waitFor(() => expect(requests).toContain("PUT b/mirror"), { interval: 1 });
  await vi.advanceTimersByTimeAsync(10_000);
  await expect(uploading).resolves.toHaveProperty("url", `https://a.example/${HASH}.mp4`);
});

test.each([
  { name: "the only server", servers: ["https://a.example/"], asked: ["HEAD a/upload"] },
  {
    name: "the only one of several that takes the file",
    servers: ["https://a.example/", "https://b.example/"],
    asked: ["HEAD a/upload", "HEAD b/upload", "HEAD a/upload"],
  },
])("a server that needs 12 s to answer costs no picture: $name", async ({ servers, asked }) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // The platform's own doesn't know the pretended clock.
  vi.spyOn(AbortSignal, "timeout").mockImplementation((milliseconds) => {
    const controller = new AbortController();
    setTimeout(() => controller.abort(new DOMException("Too late", "TimeoutError")), milliseconds);
    return controller.signal;
  });
  const { service } = createTestService(
    {
      "HEAD a/upload": () =>
        new Promise((resolve) => setTimeout(() => resolve(new Response(null, { status: 200 })), 12_000)),
      "HEAD b/upload": refuse(403),
    },
    { fetchBlossomServerList: async () => servers },
  );
  const uploading = service.upload(file);
  await passTimeUntil(uploading);
  await expect(uploading).resolves.toHaveProperty("url", `https://a.example/${HASH}.mp4`);
  expect(requests).toEqual([...asked, "PUT a/upload"]);
});

test("who loses the network meanwhile need not choose the files again", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  let answer = () => {
    vi.stubGlobal("navigator", { onLine: false });
    return fail();
  };
  const { service } = createTestService({
    "PUT a/upload": () => answer(),
    "PUT b/upload": fail,
    "PUT c/upload": fail,
  });
  const [kept, cancelled] = [new AbortController(), new AbortController()];
  const uploads = [kept, cancelled].map(({ signal }) => service.upload(file, { signal }));
  await vi.waitFor(() => expect(requests.filter((request) => request === "PUT c/upload")).toHaveLength(2));
  cancelled.abort();
  await expect(uploads[1]).rejects.toThrow("Upload aborted");
  answer = take(`https://a.example/${HASH}.mp4`);
  vi.stubGlobal("navigator", { onLine: true });
  await passTimeUntil(uploads[0]);
  await expect(uploads[0]).resolves.toHaveProperty("url", `https://a.example/${HASH}.mp4`);
});

test.each([
  { name: "the only server", servers: ["https://a.example/"] },
  {
    name: "the only one of several that takes the file",
    servers: ["https://a.example/", "https://b.example/"],
  },
])("who looks into another app meanwhile need not choose the files again: $name", async ({ servers }) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
  vi.stubGlobal("document", page);
  function show(visibilityState: DocumentVisibilityState) {
    page.visibilityState = visibilityState;
    page.dispatchEvent(new Event("visibilitychange"));
  }
  let isCutOff = true;
  const { service } = createTestService(
    {
      "PUT a/upload": () => {
        if (!isCutOff) return take(`https://a.example/${HASH}.mp4`)();
        // The page hears of it when it is back.
        show("hidden");
        isCutOff = false;
        show("visible");
        return fail();
      },
      "HEAD b/upload": refuse(403),
    },
    { fetchBlossomServerList: async () => servers },
  );
  const uploading = service.upload(file);
  await passTimeUntil(uploading);
  await expect(uploading).resolves.toHaveProperty("url", `https://a.example/${HASH}.mp4`);
  // A server that can't be reached says so as ever.
  const { service: other } = createTestService(
    { "PUT b/upload": fail },
    { fetchBlossomServerList: async () => ["https://b.example/"] },
  );
  await expect(other.upload(file)).rejects.toThrow("Network error");
});

test("who has to agree in a signer app on the same phone isn't asked without end when no server takes the file", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
  vi.stubGlobal("document", page);
  const signEvent = vi.fn(async (draft: Parameters<typeof person.sign>[0]) => {
    for (const visibilityState of ["hidden", "visible"]) {
      page.visibilityState = visibilityState;
      page.dispatchEvent(new Event("visibilitychange"));
    }
    if (signEvent.mock.calls.length > 4) throw new Error("Asked again and again");
    return person.sign(draft);
  });
  const { service } = createTestService(
    { "PUT a/upload": fail, "PUT b/upload": refuse(413) },
    {
      signer: { signEvent },
      fetchBlossomServerList: async () => ["https://a.example/", "https://b.example/"],
    },
  );
  const uploading = service.upload(file);
  await passTimeUntil(uploading);
  await expect(uploading).rejects.toThrow("b.example (413): File is too large");
});

test.each([
  { name: "who never had a list gets one", stored: null, isPublished: true },
  {
    name: "who has emptied the list keeps it empty",
    stored: person.sign({ kind: 10063 }),
    isPublished: false,
  },
  { name: "nothing is signed for another account", stored: null, isSwitched: true, isPublished: false },
])("without servers the default ones serve: $name", async ({ stored, isSwitched, isPublished }) => {
  const { service, client } = createTestService(
    {},
    {
      fetchBlossomServerList: async () => [],
      async changeOwnEvent({ change, save }) {
        if (isSwitched) client.pubkey = createPerson().pubkey;
        const draft = await change(stored);
        return draft && save(draft);
      },
    },
  );
  await Promise.all([service.upload(file), service.upload(file)]);
  const published: NostrEvent[] = vi.mocked(client.publishEvent).mock.calls.map(([, event]) => event);
  const servers = DEFAULT_BLOSSOM_SERVERS.map((url) => ["server", url]);
  expect(published.map(({ tags }) => tags)).toEqual(isPublished ? [servers] : []);
});

test("a file for an identity for a single post tells nothing of the account", async () => {
  const fetchBlossomServerList = vi.fn(async () => ["https://a.example/"]);
  const { service } = createTestService({}, { fetchBlossomServerList });
  service.setServiceConfig({ type: "nip96", service: "https://n.example" });
  person.signer.signEvent.mockClear();
  const author = createPerson();
  const { url } = await service.upload(file, { getAuthor: async () => author });
  expect(DEFAULT_BLOSSOM_SERVERS.map((server) => new URL(server).origin)).toContain(new URL(url).origin);
  expect(service.getUploader(url)).toBe(author.pubkey);
  expect(fetchBlossomServerList).not.toHaveBeenCalled();
  expect(person.signer.signEvent).not.toHaveBeenCalled();
});

test.each([
  { serviceConfig: { type: "blossom" }, isTakenBy: "PUT a/upload" },
  { serviceConfig: { type: "nip96", service: "https://p.example" }, isTakenBy: "POST f/" },
] as const)(
  "a file for a post as another account goes where that account's files go: $serviceConfig.type",
  async ({ serviceConfig, isTakenBy }) => {
    const author = createPerson();
    const { service, client } = createTestService(
      {
        "GET p/.well-known/nostr/nip96.json": () => Response.json({ api_url: "https://f.example" }),
        "POST f/": () => Response.json({ nip94_event: { tags: [["url", "https://f.example/a.mp4"]] } }),
      },
      {
        fetchBlossomServerList: async (pubkey) => (pubkey === author.pubkey ? ["https://a.example/"] : []),
        signHttpAuth: () => Promise.reject(new Error("signed for the wrong account")),
      },
    );
    await service.upload(file, { getAuthor: async () => ({ ...author, serviceConfig }) });
    expect(requests).toContain(isTakenBy);
    expect(author.signer.signEvent).toHaveBeenCalledTimes(1);
    expect(client.changeOwnEvent).not.toHaveBeenCalled();
  },
);

test("nobody uploads without a name", async () => {
  const { service } = createTestService({}, { signer: undefined });
  await expect(service.upload(file)).rejects.toThrow("You need to be logged in to upload media");
  expect(requests).toEqual([]);
});

test("who logs in while a file is being prepared doesn't sign for it", async () => {
  const signHttpAuth = vi.fn(async () => "Nostr e30=");
  const { service, client } = createTestService(
    {
      "GET n/.well-known/nostr/nip96.json": () => {
        client.pubkey = createPerson().pubkey;
        return Response.json({ api_url: "https://n.example/files" });
      },
    },
    { signHttpAuth },
  );
  service.setServiceConfig({ type: "nip96", service: "https://n.example" });
  await expect(service.upload(file)).rejects.toThrow("Upload aborted");
  expect(signHttpAuth).not.toHaveBeenCalled();
});

test("no media server learns that somebody's extension works for another of their accounts by now", async () => {
  const { service } = createTestService({}, { signer: createPerson().signer });
  await expect(service.upload(file)).rejects.toThrow("works for another account");
  expect(requests).toEqual([]);
});
