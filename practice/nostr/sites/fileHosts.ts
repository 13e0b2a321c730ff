import sharp from "sharp";
import { Answer, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import { getFileName, toSha256 } from "../media/files.ts";
import type { MediaStore } from "../media/mediaStore.ts";
import { readHttpAuth } from "./authorization.ts";

/** Servers that take files by a form. "parcels" has lost its papers, "postbox" is for ever busy with what it gets. */
export const FILE_HOSTS = ["files", "parcels", "postbox", "suitcase", "shelf", "pocket"];

async function measure(bytes: Buffer): Promise<string[][]> {
  try {
    const { width, height } = await sharp(bytes).metadata();
    return width && height ? [["dim", `${width}x${height}`]] : [];
  } catch {
    return [];
  }
}

export function createFileHostRoutes(addresses: Addresses, store: MediaStore): Routes {
  return {
    "GET /.well-known/nostr/nip96.json": ({ site }) => {
      const origin = addresses.getOrigin(site);
      if (site === "parcels") return { supported_nips: [96] };
      return {
        api_url: `${origin}/upload`,
        download_url: origin,
        supported_nips: [94, 96, 98],
        content_types: ["*/*"],
      };
    },
    async "POST /upload"({ site, headers, readBytes }) {
      const url = `${addresses.getOrigin(site)}/upload`;
      if (!readHttpAuth(headers.authorization, "POST", url)) {
        return new Answer(401, { status: "error", message: "Nobody has signed for this upload" });
      }
      const type = headers["content-type"] ?? "";
      const form = await new Response(new Uint8Array(await readBytes()), {
        headers: { "content-type": type },
      }).formData();
      const sent = form.get("file");
      if (!(sent instanceof Blob))
        return new Answer(400, { status: "error", message: "There is no file in the form" });
      const bytes = Buffer.from(await sent.arrayBuffer());
      if (site === "postbox") {
        return new Answer(202, {
          status: "processing",
          message: "Come back later",
          nip94_event: { tags: [], content: "" },
        });
      }
      const file = store.save(site, bytes, sent.type || "application/octet-stream");
      const tags = [
        ["url", `${addresses.getOrigin(site)}/${getFileName(file)}`],
        ["ox", toSha256(bytes)],
        ["x", file.sha256],
        ["m", file.type],
        ["size", String(bytes.length)],
        ...(await measure(bytes)),
      ];
      return new Answer(201, {
        status: "success",
        message: "Upload successful.",
        nip94_event: { tags, content: "" },
      });
    },
  };
}
