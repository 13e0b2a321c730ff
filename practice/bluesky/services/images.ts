import sharp, { type ResizeOptions } from "sharp";
import type { ReferenceServers } from "../servers.ts";
import { RawAnswer, type Routes, ServiceError } from "./router.ts";

const SIZES: Record<string, ResizeOptions> = {
  avatar: { width: 1000, height: 1000, fit: "cover" },
  avatar_thumbnail: { width: 128, height: 128, fit: "cover" },
  banner: { width: 3000, height: 1000, fit: "cover" },
  feed_thumbnail: { width: 1000, height: 1000, fit: "inside" },
  feed_fullsize: { width: 2000, height: 2000, fit: "inside" },
};
const MAX_KEPT = 500;

/** The network's image service: what people have uploaded, in the size that a place needs. */
export function createImageRoutes({ dataServer }: ReferenceServers): Routes {
  const kept = new Map<string, Promise<Buffer>>();

  async function load(path: string): Promise<Buffer> {
    const [, , preset = "", , did = "", name = ""] = path.split("/");
    const size = SIZES[preset];
    if (!size) throw new ServiceError("BadPath", "Invalid path");
    const query = new URLSearchParams({ did, cid: name.replace(/@.*/, "") });
    const response = await fetch(`${dataServer.url}/xrpc/com.atproto.sync.getBlob?${query}`);
    if (!response.ok) throw new ServiceError("NotFound", "Image not found", 404);
    const picture = sharp(Buffer.from(await response.arrayBuffer())).rotate();
    return picture
      .resize({ ...size, withoutEnlargement: true })
      .webp()
      .toBuffer();
  }

  return {
    async "/img/"({ path }) {
      const known = kept.get(path) ?? load(path);
      kept.set(path, known);
      known.catch(() => kept.delete(path));
      const [oldest] = kept.keys();
      if (kept.size > MAX_KEPT && oldest) kept.delete(oldest);
      return new RawAnswer(await known, {
        "content-type": "image/webp",
        "cache-control": "public, max-age=31536000",
      });
    },
  };
}
