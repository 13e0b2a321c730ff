import { Answer, type Call, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import { getFileName, type MediaFile } from "../media/files.ts";
import type { MediaStore } from "../media/mediaStore.ts";
import { readMediaAuth } from "./authorization.ts";

interface MediaServer {
  /** Tells beforehand whether it would take a file. */
  checksFirst: boolean;
  maxBytes?: number;
  demandsPayment?: boolean;
}

/** Media servers that know files by their hash, each with its own habits. */
export const MEDIA_SERVERS: Record<string, MediaServer> = {
  media: { checksFirst: true },
  depot: { checksFirst: false },
  quarry: { checksFirst: true, maxBytes: 100_000 },
  cellar: { checksFirst: true, demandsPayment: true },
};

const refuse = (status: number, reason: string) =>
  new Answer(status, { message: reason }, { "x-reason": reason });

function serveFile(file: MediaFile, { headers, method }: Call): Answer {
  const { bytes, type } = file;
  const common = { "content-type": type, "accept-ranges": "bytes", "cache-control": "max-age=31536000" };
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? "") ?? [];
  if (method === "HEAD") return new Answer(200, "", { ...common, "content-length": String(bytes.length) });
  if (start === undefined) return new Answer(200, bytes, common);
  const last = Math.min(end ? Number(end) : bytes.length - 1, bytes.length - 1);
  if (Number(start) > last) return new Answer(416, "", { "content-range": `bytes */${bytes.length}` });
  const range = { "content-range": `bytes ${start}-${last}/${bytes.length}` };
  return new Answer(206, bytes.subarray(Number(start), last + 1), { ...common, ...range });
}

export function createMediaRoutes(addresses: Addresses, store: MediaStore): Routes {
  const describe = (site: string, file: MediaFile) => {
    const url = `${addresses.getOrigin(site)}/${getFileName(file)}`;
    const { sha256, type, bytes, uploadedAtSeconds } = file;
    const nip94 = [
      ["url", url],
      ["m", type],
      ["x", sha256],
      ["ox", sha256],
      ["size", String(bytes.length)],
    ];
    return { url, sha256, size: bytes.length, type, uploaded: uploadedAtSeconds, nip94 };
  };
  const findRefusal = (call: Call, sha256: string, size: number): Answer | undefined => {
    const server = MEDIA_SERVERS[call.site];
    if (!readMediaAuth(call.headers.authorization, "upload", sha256))
      return refuse(401, "Nobody has signed for this file");
    if (server?.demandsPayment) return refuse(402, "Storage here is paid for by the jar");
    if (size > (server?.maxBytes ?? Number.POSITIVE_INFINITY)) return refuse(413, "");
    return undefined;
  };
  return {
    "HEAD /upload"(call) {
      // Pages of other sites can't read such an answer.
      const hidden = { "access-control-allow-origin": "null" };
      if (!MEDIA_SERVERS[call.site]?.checksFirst) return new Answer(404, "", hidden);
      const size = Number(call.headers["x-content-length"]);
      return findRefusal(call, String(call.headers["x-sha-256"]), size) ?? new Answer(200);
    },
    async "PUT /upload"(call) {
      const bytes = await call.readBytes();
      const file = store.save("incoming", bytes, call.headers["content-type"] ?? "application/octet-stream");
      store.delete("incoming", file.sha256);
      const refusal = findRefusal(call, file.sha256, bytes.length);
      if (refusal) return refusal;
      store.add(call.site, file);
      return describe(call.site, file);
    },
    async "PUT /mirror"(call) {
      const { url } = await call.readJson();
      const [, site = "", sha256 = ""] =
        /^http:\/\/([\w-]+)\.localhost:\d+\/([0-9a-f]{64})/.exec(String(url)) ?? [];
      const file = store.find(site, sha256);
      if (!file) return refuse(502, "The file can't be fetched from there");
      const refusal = findRefusal(call, sha256, file.bytes.length);
      if (refusal) return refusal;
      store.add(call.site, file);
      return describe(call.site, file);
    },
    "DELETE /:file"(call) {
      const sha256 = call.params.file ?? "";
      if (!readMediaAuth(call.headers.authorization, "delete", sha256))
        return refuse(401, "Nobody has signed for this");
      return store.delete(call.site, sha256) ? new Answer(200) : refuse(404, "No such file");
    },
  };
}

/** Gives out files by their hash; an ending behind it doesn't matter. */
export function createFileRoutes(store: MediaStore): Routes {
  const serve = (call: Call) => {
    const [sha256] = /^[0-9a-f]{64}(?=\.|$)/.exec(call.params.file ?? "") ?? [];
    if (!sha256) return undefined;
    const file = store.find(call.site, sha256);
    return file ? serveFile(file, call) : refuse(404, "No such file");
  };
  return { "GET /:file": serve, "HEAD /:file": serve };
}
