import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../client/clientService.ts";
import { signHttpAuthWith } from "../client/httpAuth.ts";
import { type EventSigner, signEventWith, signOnlyFor } from "../client/signer.ts";
import { AdditionalKind } from "../constants/kinds.ts";
import { DEFAULT_BLOSSOM_SERVERS } from "../constants/urls.ts";
import { createBlossomServerListDraftEvent } from "../events/listDrafts.ts";
import type { MediaUploadServiceConfig } from "../settings/serviceConfigs.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { fetchCode } from "../util/fetchCode.ts";
import { goOnAfterLeaving } from "../util/leftPage.ts";
import { hasComeOnlineSince, hasJustComeOnline } from "../util/online.ts";
import { untilOnline } from "../util/untilOnline.ts";
import { NoUploadAnswerError, UPLOAD_ABORTED_MESSAGE } from "../util/uploadErrors.ts";
import type { UploadedFile } from "./uploads/uploadRequests.ts";

export interface MediaAuthor {
  pubkey: string;
  signer: EventSigner;
  /** Where an account's files go. Missing for an identity for a single post, which has no servers of its own. */
  serviceConfig?: MediaUploadServiceConfig;
}

export interface MediaUploadOptions {
  /** Gives who uploads in place of the current account, which then neither signs nor gives its servers away. */
  getAuthor?: (() => Promise<MediaAuthor | undefined>) | undefined;
  /** Gets whole percents. */
  onProgress?: (percent: number) => void;
  signal?: AbortSignal;
  /** One more media server, for when the user's own don't take the file. */
  fallbackBlossomServer?: string;
}

export interface MediaUploadResult {
  url: string;
  /** What is known of the file (NIP-94). */
  tags: string[][];
}

/** After the device has come online, its network often needs a moment more. */
const RETRY_AFTER_MS = 3000;

/**
 * Signer apps take their user away from the page, too: for a server that never answers they would ask without end. After
 * so many further tries its failure is told.
 */
const MAX_TRIES_AFTER_ABSENCE = 3;

const isOffline = () => globalThis.navigator?.onLine === false;
const isHidden = () => globalThis.document?.visibilityState === "hidden";

/** Another server's refusal says nothing of the one that could not be reached. */
const isUnanswered = (error: unknown): boolean =>
  error instanceof NoUploadAnswerError ||
  (error instanceof Error && error.cause instanceof NoUploadAnswerError);

/** Nobody should have to choose the same pictures again after a tunnel, or after a look into another app. */
async function goOnWhenOnline<T>(send: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  let absenceCount = 0;
  while (true) {
    const startMs = performance.now();
    const ended = new AbortController();
    // Phones cut off pages that nobody looks at, and don't call that offline.
    let wasHidden = isHidden();
    const watchPage = () => {
      wasHidden ||= isHidden();
    };
    globalThis.document?.addEventListener("visibilitychange", watchPage, { signal: ended.signal });
    try {
      return await send();
    } catch (error) {
      if (wasHidden) absenceCount += 1;
      const wasAway = wasHidden && absenceCount <= MAX_TRIES_AFTER_ABSENCE;
      const wasCutOff = wasAway || isOffline() || hasJustComeOnline() || hasComeOnlineSince(startMs);
      if (!isUnanswered(error) || !wasCutOff) throw error;
      do await untilOnline(RETRY_AFTER_MS, signal);
      while ((isOffline() || isHidden()) && !signal?.aborted);
      if (signal?.aborted) throw new Error(UPLOAD_ABORTED_MESSAGE);
    } finally {
      ended.abort();
    }
  }
}

export type MediaUploadServiceDeps = Pick<
  ClientService,
  | "pubkey"
  | "signer"
  | "fetchBlossomServerList"
  | "changeOwnEvent"
  | "determineTargetRelays"
  | "publishEvent"
  | "signHttpAuth"
  | "updateBlossomServerListEventCache"
>;

export type MediaUploadService = ReturnType<typeof createMediaUploadService>;

/** Puts the user's files on media servers, and remembers what is known of them until a post speaks of them. */
export function createMediaUploadService(client: MediaUploadServiceDeps) {
  const imetaTagMap = new BoundedMap<string, string[]>({ maxSize: 500 });
  /** The public keys under which files were uploaded, by their addresses. */
  const uploaders = new BoundedMap<string, string>({ maxSize: 500 });
  let serviceConfig: MediaUploadServiceConfig = { type: "blossom" };
  let creatingBlossomServerList = false;

  /** For who is logged in now: what is signed later must not bear another name. */
  function getAuthor(): MediaAuthor {
    const { pubkey, signer } = client;
    if (!pubkey || !signer) throw new Error("You need to be logged in to upload media");
    return { pubkey, signer };
  }

  async function publishServerList(
    pubkey: string,
    draft: Parameters<EventSigner["signEvent"]>[0],
  ): Promise<void> {
    const { signer } = client;
    if (!signer || client.pubkey !== pubkey) return;
    const event: NostrEvent = await signEventWith(signer, draft);
    if (event.pubkey !== pubkey || client.pubkey !== pubkey) return;
    await client.publishEvent(await client.determineTargetRelays(event), event);
    await client.updateBlossomServerListEventCache(event);
  }

  /** Gives an account that has never had a list of media servers the default ones. */
  async function ensureBlossomServerList(pubkey: string): Promise<void> {
    if (creatingBlossomServerList) return;
    creatingBlossomServerList = true;
    try {
      await client.changeOwnEvent({
        pubkey,
        kind: AdditionalKind.BLOSSOM_SERVER_LIST,
        isUnattended: true,
        change: (event) =>
          event ? undefined : createBlossomServerListDraftEvent([...DEFAULT_BLOSSOM_SERVERS]),
        save: (draft) => publishServerList(pubkey, draft),
      });
    } catch (error) {
      console.error("Failed to create default Blossom server list", error);
    } finally {
      creatingBlossomServerList = false;
    }
  }

  async function findServers(pubkey: string): Promise<string[]> {
    const servers = await client.fetchBlossomServerList(pubkey);
    if (servers.length === 0) ensureBlossomServerList(pubkey);
    return servers;
  }

  /** Under the name of who is logged in at this moment. */
  function createUpload(file: File, options: MediaUploadOptions): () => Promise<MediaUploadResult> {
    const { signal, fallbackBlossomServer } = options;
    const ownConfig = serviceConfig;
    const { pubkey } = client;
    const checkAuthor = () => {
      if (client.pubkey !== pubkey) throw new Error(UPLOAD_ABORTED_MESSAGE);
    };
    return async () => {
      const { uploadFile, untilAborted } = await fetchCode(() => import("./uploads/uploadFile.ts")).catch(
        () => {
          throw new NoUploadAnswerError();
        },
      );
      const author = options.getAuthor && (await untilAborted(options.getAuthor(), signal));
      const findAuthorServers = async () =>
        author?.serviceConfig ? client.fetchBlossomServerList(author.pubkey) : [];
      let hasEnded = false;
      const onProgress = (percent: number) => {
        if (!hasEnded) options.onProgress?.(percent);
      };
      const uploading: Promise<UploadedFile> = uploadFile(file, {
        config: author ? (author.serviceConfig ?? { type: "blossom" }) : ownConfig,
        fallbackBlossomServer,
        getAuthor() {
          checkAuthor();
          return author ?? getAuthor();
        },
        findServers: author ? findAuthorServers : findServers,
        async signHttpAuth(...request) {
          checkAuthor();
          if (!author) return client.signHttpAuth(...request);
          return signHttpAuthWith(signOnlyFor(author.pubkey, author.signer), ...request);
        },
        onProgress,
        signal,
      });
      const { url, tags } = await untilAborted(uploading, signal).finally(() => {
        hasEnded = true;
      });
      imetaTagMap.set(url, ["imeta", ...tags.map(([name, value]) => `${name} ${value}`)]);
      uploaders.set(url, author?.pubkey ?? pubkey ?? "");
      return { url, tags };
    };
  }

  return {
    /**
     * Fails with "Upload aborted" whenever the user stops it, or has become somebody else before it is signed. Without a
     * network it waits for one.
     */
    upload(file: File, options: MediaUploadOptions = {}): Promise<MediaUploadResult> {
      const { signal } = options;
      const send = createUpload(file, options);
      return goOnWhenOnline(() => goOnAfterLeaving(send, () => signal?.aborted === true), signal);
    },

    /** What a post says of a file that was uploaded here. */
    getImetaTagByUrl: (url: string): string[] | undefined => imetaTagMap.get(url),

    /** Known of files that were uploaded since the page began, or that a draft has told of. */
    getUploader: (url: string): string | undefined => uploaders.get(url),

    /** For files of drafts that were stored. */
    registerImetaTag(url: string, tag: string[], uploader?: string): void {
      if (!url || tag[0] !== "imeta") return;
      imetaTagMap.set(url, tag);
      if (uploader) uploaders.set(url, uploader);
    },

    setServiceConfig(config: MediaUploadServiceConfig): void {
      serviceConfig = config;
    },

    ensureBlossomServerList,
  };
}
