import { PLUGIN_RAW_FILE_URL } from "../../core/config.ts";
import { buildQueryString } from "../../core/utils.ts";
import { IdentityResolver } from "../../network/atproto.ts";
import type { PluginCache } from "../installing/pluginCaches.ts";
import { isLocalPlugin, LOCAL_SUFFIX } from "../pluginNames.ts";
import { isRecord, readText } from "../readers.ts";
import { FileRequestError, fetchOrThrow, requestFile } from "./fileRequests.ts";
import { createFontBlob, decodeTangledBlobContent } from "./fontFiles.ts";
import { type PluginManifest, parsePluginManifest } from "./pluginManifest.ts";
import { parseRepoSpec } from "./repoSpecs.ts";
import { TangledResolver } from "./tangledResolver.ts";

export { type PluginFont, type PluginManifest, parsePluginManifest } from "./pluginManifest.ts";
export { parseRepoSpec, type RepoSpec, repoWebUrl } from "./repoSpecs.ts";

const LOCAL_FOLDER = "/plugins-local";

type MaybeText = string | null | undefined;
interface Asset {
  repo: string;
  file: string;
  /** The main branch, when none is named. */
  release?: string;
  /** Tangled serves text as it stands; every other file comes inside JSON. */
  raw?: boolean;
}

/** A path that can't leave the folder or the release that it is put behind. */
function encodePath(path: string): string {
  const segments = path.split("/");
  if (segments.some((segment) => segment === "." || segment === ".."))
    throw new Error(`"${path}" leads out of the repository`);
  return segments.map(encodeURIComponent).join("/");
}

function requireRepo(repo: MaybeText): string {
  if (!repo) throw new Error("Repo is required");
  return repo;
}
function requireRelease(version: MaybeText, repo: MaybeText): { release: string; repo: string } {
  if (!version || !repo) throw new Error("Version and repo are required");
  return { release: version, repo };
}

const isNotFound = (error: unknown) => error instanceof FileRequestError && error.status === 404;

/** Null when there is no such file. */
async function readOptional(response: Promise<Response>): Promise<string | null> {
  try {
    return await (await response).text();
  } catch (error) {
    if (isNotFound(error)) return null;
    throw error;
  }
}

/** A file of a plugin that the client's own site serves, on an author's machine. */
async function fetchLocalFile(pluginId: string, file: string): Promise<Response> {
  const response = await requestFile(`${LOCAL_FOLDER}/${encodeURIComponent(pluginId)}/${encodePath(file)}`);
  if (!response.ok) throw new FileRequestError(response.status);
  return response;
}

async function getLocalManifest(pluginId: string): Promise<PluginManifest> {
  const manifest: unknown = await (await fetchLocalFile(pluginId, "manifest.json")).json();
  const id = isRecord(manifest) && typeof manifest.id === "string" ? manifest.id + LOCAL_SUFFIX : undefined;
  return parsePluginManifest(pluginId, isRecord(manifest) ? { ...manifest, id } : manifest);
}

/** Finds and reads the files of plugins, wherever their repositories are. */
export class SourceProvider {
  readonly #pluginCache: PluginCache;
  readonly #tangledResolver: TangledResolver;

  constructor(pluginCache: PluginCache, tangledResolver = new TangledResolver(new IdentityResolver())) {
    this.#pluginCache = pluginCache;
    this.#tangledResolver = tangledResolver;
  }

  async _remoteAssetUrl({ repo, file, release, raw = true }: Asset): Promise<string> {
    const { host, path } = parseRepoSpec(repo);
    if (host === "github") {
      const ref = release === undefined ? "refs/heads/main" : `refs/tags/${encodePath(release)}`;
      return `${PLUGIN_RAW_FILE_URL}/${encodePath(path)}/${ref}/${encodePath(file)}`;
    }
    const { knot, repoDid } = await this.#tangledResolver.resolveRepoInfo(path);
    const query = { repo: repoDid, ref: release ?? "main", path: file, ...(raw ? { raw } : {}) };
    return `https://${knot}/xrpc/sh.tangled.repo.blob?${buildQueryString(query)}`;
  }

  async #fetchRelease(asset: Asset, options?: { doCacheNotFound: boolean }): Promise<Response> {
    return this.#pluginCache.fetch(await this._remoteAssetUrl(asset), options);
  }

  /** When a Tangled server refuses a file that has to be there, the repository may have moved to another one. */
  async _fetchRequiredAsset(asset: Asset): Promise<Response> {
    try {
      return await (asset.release === undefined
        ? fetchOrThrow(await this._remoteAssetUrl(asset))
        : this.#fetchRelease(asset));
    } catch (error) {
      const { host, path } = parseRepoSpec(asset.repo);
      if (host === "tangled" && error instanceof FileRequestError) {
        await this.#tangledResolver.invalidate(path);
      }
      throw error;
    }
  }

  async getManifest(pluginId: string, version: MaybeText, repo: MaybeText): Promise<PluginManifest> {
    if (isLocalPlugin(pluginId)) return getLocalManifest(pluginId);
    const response = await this._fetchRequiredAsset({
      ...requireRelease(version, repo),
      file: "manifest.json",
    });
    return parsePluginManifest(pluginId, await response.json());
  }

  /** The manifest as its author has it now, released or not. */
  async getLiveManifest(pluginId: string, repo: MaybeText): Promise<PluginManifest> {
    if (isLocalPlugin(pluginId)) return getLocalManifest(pluginId);
    return parsePluginManifest(pluginId, await this.#readLiveManifest(repo));
  }

  /** For a repository whose plugin isn't known yet. */
  async getLiveManifestFromRepo(repo: MaybeText): Promise<PluginManifest> {
    const manifest = await this.#readLiveManifest(repo);
    return parsePluginManifest(isRecord(manifest) ? readText(manifest.id) : "", manifest);
  }

  async #readLiveManifest(repo: MaybeText): Promise<unknown> {
    const response = await this._fetchRequiredAsset({ repo: requireRepo(repo), file: "manifest.json" });
    return response.json();
  }

  async getSource(pluginId: string, version: MaybeText, repo: MaybeText): Promise<string> {
    const response = isLocalPlugin(pluginId)
      ? await fetchLocalFile(pluginId, "main.js")
      : await this._fetchRequiredAsset({ ...requireRelease(version, repo), file: "main.js" });
    return response.text();
  }

  /** Null for a plugin without styles. */
  async getStyles(pluginId: string, version: MaybeText, repo: MaybeText): Promise<string | null> {
    if (isLocalPlugin(pluginId)) return readOptional(fetchLocalFile(pluginId, "styles.css"));
    const asset = { ...requireRelease(version, repo), file: "styles.css" };
    return readOptional(this.#fetchRelease(asset, { doCacheNotFound: true }));
  }

  async getFont(pluginId: string, version: MaybeText, repo: MaybeText, file: string): Promise<Blob> {
    if (isLocalPlugin(pluginId)) {
      return createFontBlob(file, new Uint8Array(await (await fetchLocalFile(pluginId, file)).arrayBuffer()));
    }
    const asset = createFontAsset(requireRelease(version, repo), file);
    const response = await this.#fetchRelease(asset);
    const bytes = asset.raw
      ? new Uint8Array(await response.arrayBuffer())
      : decodeTangledBlobContent(await response.json(), file);
    return createFontBlob(file, bytes);
  }

  /** Null when there is none. */
  async getReadme(pluginId: string, repo: MaybeText): Promise<string | null> {
    if (isLocalPlugin(pluginId)) return readOptional(fetchLocalFile(pluginId, "README.md"));
    const address = await this._remoteAssetUrl({ repo: requireRepo(repo), file: "README.md" });
    return readOptional(fetchOrThrow(address));
  }

  /** The addresses of all files of a release that are worth keeping. */
  async getCacheUrls(pluginId: string, version: MaybeText, repo: MaybeText): Promise<string[]> {
    if (isLocalPlugin(pluginId)) return [];
    const source = requireRelease(version, repo);
    // Without its manifest, the rest of a plugin that is stored in part still stays.
    const manifest = await this.getManifest(pluginId, version, repo).catch(() => null);
    const assets = [
      ...["manifest.json", "main.js", "styles.css"].map((file) => ({ ...source, file })),
      ...(manifest?.fonts ?? []).map(({ file }) => createFontAsset(source, file)),
    ];
    return Promise.all(assets.map((asset) => this._remoteAssetUrl(asset)));
  }
}

function createFontAsset(source: { release: string; repo: string }, file: string) {
  return { ...source, file, raw: parseRepoSpec(source.repo).host === "github" };
}
