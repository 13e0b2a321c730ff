import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { PLUGIN_RAW_FILE_URL } from "../../core/config.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import { json, type SentRequest, stubNetwork } from "../../network/auth/testKit.ts";
import { PluginCache } from "../installing/pluginCaches.ts";
import { parsePluginManifest, parseRepoSpec, repoWebUrl, SourceProvider } from "./sourceProvider.ts";
import { type RepoInfoStore, TangledResolver } from "./tangledResolver.ts";

const DAY_MS = 86_400_000;
const manifest = { id: "p", name: "P", version: "1.2.0" };
const WOFF2 = [0x77, 0x4f, 0x46, 0x32, 0];
const pds = "https://pds.example.com";
const repoRecord = { name: "p", knot: "knot.example", repoDid: "did:plc:repo" };

beforeEach(() => {
  // There is no store for files here, and each look into it says so.
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function setUp(answer: (request: SentRequest) => Response | undefined, stored: Record<string, object> = {}) {
  const entries = new Map<unknown, unknown>(Object.entries(stored));
  const store = {
    get: async (key: unknown) => entries.get(key),
    put: async (key: unknown, value: unknown) => entries.set(key, value),
  };
  const identityResolver = {
    resolveEndpoint: async (owner: string) =>
      ["ana.example", "did:plc:ana"].includes(owner) ? { did: "did:plc:ana", pds } : null,
  };
  const sent = stubNetwork((request) => (request.url.startsWith("https:") ? answer(request) : undefined));
  const resolver = new TangledResolver(
    identityResolver as unknown as IdentityResolver,
    store as unknown as RepoInfoStore,
  );
  const getPaths = () => sent.map(({ url, query }) => [url, Object.fromEntries(query)]);
  return { provider: new SourceProvider(new PluginCache(), resolver), resolver, sent, entries, getPaths };
}

describe("repositories", () => {
  test.each([
    ["ana/p", "github", "ana/p", "https://github.com/ana/p"],
    ["github:ana/p", "github", "ana/p", "https://github.com/ana/p"],
    ["tangled:did:plc:ana/p", "tangled", "did:plc:ana/p", "https://tangled.org/did:plc:ana/p"],
  ])("%s", (repo, host, path, page) => {
    expect(parseRepoSpec(repo)).toEqual({ host, path });
    expect(repoWebUrl(repo)).toBe(page);
  });
  test.each(["gitlab:ana/p", ":ana/p", "constructor:x"])("%s is on no host that we know", (repo) => {
    expect(() => parseRepoSpec(repo)).toThrow(`Unsupported plugin repo host "${repo.split(":")[0]}"`);
  });
});

describe("manifests", () => {
  test.each<[unknown, string]>([
    [null, 'missing required field "id"'],
    [{ ...manifest, version: 1 }, 'missing required field "version"'],
    [{ ...manifest, id: "q" }, 'manifest id "q" does not match plugin id "p"'],
    [{ ...manifest, fonts: null }, "fonts must be an array"],
    [{ ...manifest, fonts: [null] }, "fonts[0] must be an object"],
    [{ ...manifest, fonts: [{ family: "", file: "a.woff" }] }, 'fonts[0] missing required field "family"'],
    [{ ...manifest, fonts: [{ family: "A" }] }, 'fonts[0] missing required field "file"'],
    [
      { ...manifest, fonts: [{ family: "A", file: "../a.ttf" }] },
      "fonts[0] file must end in .woff2 or .woff",
    ],
    ...["/a.woff", "./a.woff", "a/../b.woff", "a//b.woff", "x://a.woff"].map(
      (file) =>
        [{ ...manifest, fonts: [{ family: "A", file }] }, "fonts[0] file must be a relative path"] as [
          unknown,
          string,
        ],
    ),
  ])("%j is refused", (source, message) => {
    expect(() => parsePluginManifest("p", source)).toThrow(message);
  });

  test("members that we don't know stay, texts that are none go", () => {
    const font = { family: "A", file: "Fonts/Body.WOFF2", weight: "300 700" };
    const source = { ...manifest, name: "", author: { strings: ["<b>"] }, fonts: [font], homepage: "x" };
    expect(parsePluginManifest("p", source)).toEqual({ ...manifest, name: "", fonts: [font], homepage: "x" });
  });
});

test("a release and the main branch on GitHub", async () => {
  const { provider, getPaths } = setUp(({ url }) => {
    if (url.endsWith(".woff2")) return new Response(new Uint8Array(WOFF2));
    return url.endsWith("styles.css") || url.endsWith("README.md") ? json({}, 404) : json(manifest);
  });
  expect(await provider.getManifest("p", "1.2.0", "ana/p")).toEqual(manifest);
  expect(await provider.getLiveManifest("p", "ana/p")).toEqual(manifest);
  expect(await provider.getLiveManifestFromRepo("ana/p")).toEqual(manifest);
  expect(await provider.getStyles("p", "1.2.0", "ana/p")).toBeNull();
  expect(await provider.getReadme("p", "ana/p")).toBeNull();
  const font = await provider.getFont("p", "1.2.0", "ana/p", "a/%2e%2e/x#.woff2");
  expect([font.type, font.size]).toEqual(["font/woff2", WOFF2.length]);
  expect(getPaths().map(([url]) => String(url).replace(`${PLUGIN_RAW_FILE_URL}/ana/p/refs/`, ""))).toEqual([
    "tags/1.2.0/manifest.json",
    "heads/main/manifest.json",
    "heads/main/manifest.json",
    "tags/1.2.0/styles.css",
    "heads/main/README.md",
    "tags/1.2.0/a/%252e%252e/x%23.woff2",
  ]);
});

test("no part of an address leads to another repository or release", async () => {
  const { provider, sent } = setUp(() => json(manifest));
  await expect(provider.getSource("p", "1.0.0", "ana/p/../../eve/p")).rejects.toThrow("leads out");
  await expect(provider.getSource("p", "../heads/main", "ana/p")).rejects.toThrow("leads out");
  await expect(provider.getFont("p", "1.0.0", "ana/p", "../x.woff")).rejects.toThrow("leads out");
  await expect(provider.getSource("p", null, "ana/p")).rejects.toThrow("Version and repo are required");
  await expect(provider.getReadme("p", null)).rejects.toThrow("Repo is required");
  expect(sent).toEqual([]);
});

test("a font that is something else is refused", async () => {
  const { provider } = setUp(({ url }) => new Response(url.endsWith("short.woff") ? "wOF" : "wOFF...."));
  await expect(provider.getFont("p", "1", "ana/p", "a.woff2")).rejects.toThrow(
    'font "a.woff2" has invalid magic bytes',
  );
  await expect(provider.getFont("p", "1", "ana/p", "short.woff")).rejects.toThrow("invalid magic bytes");
  expect((await provider.getFont("p", "1", "ana/p", "a.woff")).type).toBe("font/woff");
});

test("a host that never answers fails the request after half a minute", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", (_address: string, { signal }: { signal: AbortSignal }) => {
    return new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)));
  });
  const outcome = expect(new SourceProvider(new PluginCache()).getLiveManifest("p", "ana/p")).rejects;
  const failure = outcome.toMatchObject({ name: "TimeoutError" });
  await vi.advanceTimersByTimeAsync(30_000);
  await failure;
});

test("plugins of this machine come from the client's own site", async () => {
  vi.stubGlobal("fetch", async (address: string) => {
    if (address !== "/plugins-local/p__LOCAL/manifest.json") return new Response("", { status: 404 });
    return json(manifest);
  });
  const provider = new SourceProvider(new PluginCache());
  expect(await provider.getManifest("p__LOCAL", null, null)).toEqual({ ...manifest, id: "p__LOCAL" });
  expect(await provider.getStyles("p__LOCAL", null, null)).toBeNull();
  await expect(provider.getSource("p__LOCAL", null, null)).rejects.toThrow("HTTP 404");
  expect(await provider.getCacheUrls("p__LOCAL", "1", null)).toEqual([]);
});

describe("Tangled", () => {
  const repo = "tangled:ana.example/p";
  const info = { knot: "knot.example", repoDid: "did:plc:repo" };
  const blob = "https://knot.example/xrpc/sh.tangled.repo.blob";
  const find = ({ url }: SentRequest) =>
    url.endsWith("getRecord") ? json({ value: repoRecord }) : json(manifest);

  test("its files are found through the owner's records, looked up once", async () => {
    const { provider, getPaths, entries } = setUp(find);
    await Promise.all([provider.getSource("p", "1.2.0", repo), provider.getSource("p", "1.2.0", repo)]);
    await provider.getLiveManifest("p", repo);
    const file = { repo: "did:plc:repo", raw: "true" };
    expect(getPaths()).toEqual([
      [
        `${pds}/xrpc/com.atproto.repo.getRecord`,
        { repo: "did:plc:ana", collection: "sh.tangled.repo", rkey: "p" },
      ],
      [blob, { ...file, ref: "1.2.0", path: "main.js" }],
      [blob, { ...file, ref: "1.2.0", path: "main.js" }],
      [blob, { ...file, ref: "main", path: "manifest.json" }],
    ]);
    expect(entries.get("ana.example/p")).toMatchObject(info);
  });

  test("fonts come inside JSON, and are kept under that address", async () => {
    const font = { family: "A", file: "f/a.woff2" };
    const { provider, getPaths } = setUp(
      ({ query }) =>
        query.get("path") === "f/a.woff2"
          ? json({ encoding: "base64", content: btoa(String.fromCharCode(...WOFF2)) })
          : json({ ...manifest, fonts: [font] }),
      { "ana.example/p": { ...info, resolvedAt: Date.now() } },
    );
    expect((await provider.getFont("p", "1.2.0", repo, "f/a.woff2")).size).toBe(WOFF2.length);
    expect(getPaths()).toEqual([[blob, { repo: "did:plc:repo", ref: "1.2.0", path: "f/a.woff2" }]]);
    expect((await provider.getCacheUrls("p", "1.2.0", repo)).map((url) => new URL(url).search)).toEqual([
      ...["manifest.json", "main.js", "styles.css"].map(
        (file) => `?repo=did%3Aplc%3Arepo&ref=1.2.0&path=${file}&raw=true`,
      ),
      "?repo=did%3Aplc%3Arepo&ref=1.2.0&path=f%2Fa.woff2",
    ]);
  });

  test("what is known is used at once, and after a week also looked up again", async () => {
    const stored = (days: number) => ({
      "ana.example/p": { ...info, knot: "old.example", resolvedAt: Date.now() - days * DAY_MS },
    });
    const fresh = setUp(find, stored(6));
    expect(await fresh.resolver.resolveRepoInfo("ana.example/p")).toMatchObject({ knot: "old.example" });
    expect(fresh.sent).toEqual([]);
    const stale = setUp(find, stored(8));
    expect(await stale.resolver.resolveRepoInfo("ana.example/p")).toMatchObject({ knot: "old.example" });
    await vi.waitFor(() => expect(stale.entries.get("ana.example/p")).toMatchObject(info));
  });

  test("a server that lacks a file which must be there is looked up anew, one that can't be reached is not", async () => {
    const stored = { "ana.example/p": { ...info, knot: "old.example", resolvedAt: Date.now() } };
    let isReachable = false;
    const { provider, entries } = setUp((request) => {
      if (!request.url.includes("old.example")) return find(request);
      return isReachable ? json({}, 404) : undefined;
    }, stored);
    await expect(provider.getSource("p", "1.2.0", repo)).rejects.toThrow("Failed to fetch");
    expect(entries.size).toBe(1);
    isReachable = true;
    expect(await provider.getStyles("p", "1.2.0", repo)).toBeNull();
    expect(entries.size).toBe(1);
    await expect(provider.getSource("p", "1.2.0", repo)).rejects.toThrow("HTTP 404");
    expect(entries.get("ana.example/p")).not.toHaveProperty("knot");
    expect(await provider.getManifest("p", "1.2.0", repo)).toEqual(manifest);
  });

  test("whoever takes its owner's name doesn't get in its place, neither in time nor when its server lacks a file", async () => {
    const owned = { ...info, knot: "old.example", ownerDid: "did:plc:bo" };
    const { provider, resolver, entries, sent } = setUp(
      ({ url }) => (url.includes("old.example") ? json({}, 404) : json({ value: repoRecord })),
      { "ana.example/p": { ...owned, resolvedAt: 0 } },
    );
    await expect(provider.getSource("p", "1.2.0", repo)).rejects.toThrow("HTTP 404");
    await expect(resolver.resolveRepoInfo("ana.example/p")).rejects.toThrow("Could not resolve");
    expect(entries.get("ana.example/p")).toEqual({ ownerDid: "did:plc:bo" });
    expect(sent).toHaveLength(1);
  });

  test("a record under another key is searched for, up to the last page that counts", async () => {
    const other = { value: { ...repoRecord, name: "other" } };
    let lastPage = 19;
    const { resolver, sent } = setUp(({ url, query }) => {
      if (url.endsWith("getRecord")) return json({ error: "RecordNotFound" }, 400);
      const page = Number(query.get("cursor") ?? 0);
      return json({
        records: [other, ...(page === lastPage ? [{ value: repoRecord }] : [])],
        cursor: `${page + 1}`,
      });
    });
    expect(await resolver.resolveRepoInfo("ana.example/p")).toMatchObject(info);
    expect(sent).toHaveLength(21);
    lastPage = 20;
    await resolver.invalidate("ana.example/p");
    await expect(resolver.resolveRepoInfo("ana.example/p")).rejects.toThrow(
      'Could not find a tangled repo record named "p" for "ana.example"',
    );
  });

  test.each([
    ["p", repoRecord, 'Invalid tangled repo path "p"'],
    ["eve.example/p", repoRecord, 'Could not resolve tangled repo owner "eve.example"'],
    [
      "ana.example/p",
      { name: "p", knot: "knot.example" },
      'record for "ana.example/p" is missing knot/repoDid',
    ],
    // The record's owner must not choose what else is asked of whom.
    ["ana.example/p", { ...repoRecord, knot: "other.example/path?" }, "is missing knot/repoDid"],
    ["ana.example/p", { ...repoRecord, knot: "user@other.example" }, "is missing knot/repoDid"],
  ])("%s with %j fails, and the next call tries again", async (path, value, message) => {
    const { resolver, sent } = setUp(() => json({ value }));
    await expect(resolver.resolveRepoInfo(path)).rejects.toThrow(message);
    const count = sent.length;
    await expect(resolver.resolveRepoInfo(path)).rejects.toThrow(message);
    expect(sent).toHaveLength(count * 2);
  });
});
