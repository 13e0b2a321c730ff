import { AsyncLocalStorage } from "node:async_hooks";
import type { IncomingMessage, RequestListener, Server } from "node:http";
import { createRequire } from "node:module";

const LARGE_IMAGE_SIZE = 2_000_000;

interface ImageModule {
  image: { schema: { shape: { image: { options: { maxSize: number } } } } };
}

/** Whose token the request carries */
function readDid({ headers }: IncomingMessage): string | null {
  const [, payload = ""] = headers.authorization?.split(".") ?? [];
  try {
    return JSON.parse(Buffer.from(payload, "base64url").toString("utf8")).sub ?? null;
  } catch {
    return null;
  }
}

/**
 * Out there, some data servers take pictures of 1 MB and newer ones those of 2 MB. This one is old, but for the accounts
 * named here.
 */
export function acceptLargeImages(server: Server, dids: readonly string[]): void {
  const requests = new AsyncLocalStorage<string | null>();
  const requireFromServers = createRequire(createRequire(import.meta.url).resolve("@atproto/dev-env"));
  const module: ImageModule = requireFromServers("@atproto/pds/dist/lexicons/app/bsky/embed/images.defs.js");
  const { options } = module.image.schema.shape.image;
  const { maxSize } = options;
  Object.defineProperty(options, "maxSize", {
    get: () => (dids.includes(requests.getStore() ?? "") ? LARGE_IMAGE_SIZE : maxSize),
  });
  const listeners = server.listeners("request") as RequestListener[];
  server.removeAllListeners("request");
  server.on("request", (request, response) => {
    requests.run(readDid(request), () => {
      for (const listener of listeners) listener(request, response);
    });
  });
}
