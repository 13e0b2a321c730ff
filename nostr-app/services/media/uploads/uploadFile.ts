import { type EventSigner, signOnlyFor } from "../../client/signer.ts";
import type { MediaUploadServiceConfig } from "../../settings/serviceConfigs.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import { stripMediaMetadata } from "../metadata/stripMediaMetadata.ts";
import { uploadByBlossom } from "./blossomUpload.ts";
import { uploadByNip96 } from "./nip96Upload.ts";
import { readImageMeta } from "./readImageMeta.ts";
import { hashFile, isAbort, type UploadedFile, type UploadWatcher } from "./uploadRequests.ts";

export { untilAborted } from "./uploadRequests.ts";

const MEASURING_TIME_LIMIT_MS = 10_000;

interface FileUpload extends UploadWatcher {
  config: MediaUploadServiceConfig;
  fallbackBlossomServer?: string | undefined;
  getAuthor: () => { pubkey: string; signer: EventSigner };
  findServers: (pubkey: string) => Promise<string[]>;
  signHttpAuth: (url: string, method: string, content: string) => Promise<string>;
}

/** The server's own words hold; what it leaves out is added. */
async function completeImetaTags(file: File, { url, tags, sha256 }: UploadedFile): Promise<string[][]> {
  const complete = tags.filter((tag) => tag.length > 1);
  const isMissing = (name: string) => !complete.some((tag) => tag[0] === name);
  const add = (name: string, value: string | undefined) => {
    if (value && isMissing(name)) complete.push([name, value]);
  };
  add("url", url);
  add("m", file.type);
  add("size", String(file.size));
  if (isMissing("x")) add("x", sha256 ?? (await hashFile(file)));
  if (isMissing("dim") || isMissing("thumbhash")) {
    // The server has the file: whatever happens here, the upload has succeeded.
    const meta = await withTimeLimit(readImageMeta(file), MEASURING_TIME_LIMIT_MS).catch(() => undefined);
    add("dim", meta?.dim);
    add("thumbhash", meta?.thumbHash);
  }
  return complete;
}

async function send(file: File, upload: FileUpload): Promise<UploadedFile> {
  const { config, fallbackBlossomServer, getAuthor, findServers, signHttpAuth, onProgress, signal } = upload;

  function sendToBlossom(explicitServers?: string[]): Promise<UploadedFile> {
    const { pubkey, signer } = getAuthor();
    return uploadByBlossom(file, {
      findServers: async () => explicitServers ?? findServers(pubkey),
      fallbackServer: fallbackBlossomServer,
      sign: signOnlyFor(pubkey, signer).signEvent,
      onProgress,
      signal,
    });
  }

  if (config.type === "blossom") return sendToBlossom();
  try {
    return await uploadByNip96(file, { service: config.service, signHttpAuth, onProgress, signal });
  } catch (error) {
    if (!fallbackBlossomServer || isAbort(error, signal)) throw error;
    return sendToBlossom([fallbackBlossomServer]);
  }
}

export async function uploadFile(original: File, upload: FileUpload): Promise<UploadedFile> {
  const file = await stripMediaMetadata(original);
  const uploaded = await send(file, upload);
  return { ...uploaded, tags: await completeImetaTags(file, uploaded) };
}
