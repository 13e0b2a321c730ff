import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import { hashContent, isImmutable, type SiteFiles } from "./build/site.ts";

const TYPES: Record<string, string> = {
  css: "text/css; charset=utf-8",
  html: "text/html; charset=utf-8",
  ico: "image/x-icon",
  jpg: "image/jpeg",
  js: "text/javascript; charset=utf-8",
  json: "application/json",
  mp3: "audio/mpeg",
  png: "image/png",
  svg: "image/svg+xml",
  txt: "text/plain; charset=utf-8",
  wasm: "application/wasm",
  webmanifest: "application/manifest+json",
  webp: "image/webp",
  woff2: "font/woff2",
};
const COMPRESSED_TYPES = /^(text|application|image\/svg)/;

/** Each file is compressed once, so it may take some time: a tenth less is sent than with a quick try. */
const compressors = {
  br: (content: Buffer) =>
    promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } }),
  gzip: (content: Buffer) => promisify(gzip)(content),
};

interface PreparedFile {
  content: Buffer;
  etag: string;
  compressed: Map<string, Promise<Buffer>>;
}

const preparedFiles = new WeakMap<Buffer, PreparedFile>();

function prepare(content: Buffer): PreparedFile {
  let file = preparedFiles.get(content);
  if (!file) {
    file = { content, etag: `"${hashContent(content)}"`, compressed: new Map() };
    preparedFiles.set(content, file);
  }
  return file;
}

function chooseEncoding(request: IncomingMessage): "br" | "gzip" | undefined {
  const accepted = String(request.headers["accept-encoding"] ?? "");
  if (/\bbr\b/.test(accepted)) return "br";
  return /\bgzip\b/.test(accepted) ? "gzip" : undefined;
}

/** A folder of the site holds files only; every other unknown path is a page of the client. */
function findFile(files: SiteFiles, address: string): { path: string; content: Buffer } | undefined {
  const path = address.endsWith("/") ? `${address}index.html` : address;
  const content = files.get(path);
  if (content) return { path, content };
  const [folder = ""] = /^\/[^/]+\//.exec(path) ?? [];
  const isFile = folder !== "" && [...files.keys()].some((known) => known.startsWith(folder));
  const page = isFile ? undefined : files.get("/index.html");
  return page && { path: "/index.html", content: page };
}

async function answer(
  getFiles: ServeOptions["getFiles"],
  framedPages: string[],
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== "GET" && request.method !== "HEAD") {
    response.writeHead(405, { allow: "GET, HEAD" }).end();
    return;
  }
  const [address = "/"] = (request.url ?? "/").split("?");
  const found = findFile(await getFiles(address), address);
  if (!found) {
    response.writeHead(404, { "content-type": "text/plain", "cache-control": "no-store" }).end("Not found");
    return;
  }
  const { content, etag, compressed } = prepare(found.content);
  const type = TYPES[found.path.split(".").pop() ?? ""] ?? "application/octet-stream";
  const headers: Record<string, string | number> = { "content-type": type, vary: "accept-encoding" };
  if (isImmutable(found.path)) {
    // There are hundreds of these, so every header counts.
    headers["cache-control"] = "max-age=31536000, immutable";
  } else {
    headers["cache-control"] = "no-cache";
    headers.etag = etag;
    headers["x-content-type-options"] = "nosniff";
  }
  if (type.startsWith("text/html")) {
    const ancestors = framedPages.includes(found.path) ? "'self'" : "'none'";
    headers["content-security-policy"] = `frame-ancestors ${ancestors}`;
    headers["referrer-policy"] = "strict-origin-when-cross-origin";
  }
  if (request.headers["if-none-match"] === etag) {
    response.writeHead(304, headers).end();
    return;
  }
  const encoding = COMPRESSED_TYPES.test(type) ? chooseEncoding(request) : undefined;
  let body = content;
  if (encoding) {
    const made = compressed.get(encoding) ?? compressors[encoding](content);
    compressed.set(encoding, made);
    body = await made;
    headers["content-encoding"] = encoding;
  }
  headers["content-length"] = body.length;
  response.writeHead(200, headers).end(request.method === "HEAD" ? undefined : body);
}

export interface ServeOptions {
  port: number;
  host?: string;
  /** Asked at every request, with its address path, so that the files may change while they are served. */
  getFiles: (address: string) => SiteFiles | Promise<SiteFiles>;
  /** Pages that the site itself may show in a frame; no other may stand in one. */
  framedPages?: string[];
}

/** Serves a built client; every in-app path gives the main page. Fails when the port is taken. */
export async function serveSite({
  port,
  host = "localhost",
  getFiles,
  framedPages = [],
}: ServeOptions): Promise<Server> {
  const server = createServer((request, response) => {
    answer(getFiles, framedPages, request, response).catch((error: unknown) => {
      console.error("Could not answer", request.url, error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", failed).listen(port, host, listening);
  });
  return server;
}
