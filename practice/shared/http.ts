import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from "node:http";

export interface Call {
  method: string;
  /** The host's name before ".localhost": one port can serve many sites. */
  site: string;
  path: string;
  /** What stands in the place of ":name" in the route's path. */
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  readBytes(): Promise<Buffer>;
  readJson(): Promise<Record<string, unknown>>;
}

/**
 * How long a server keeps an idle line. On a busy machine more than the usual five seconds pass between two requests, and
 * the second would find its line closed.
 */
export const IDLE_LINE_MS = 60_000;

/** An answer that isn't JSON with status 200. */
export class Answer {
  readonly status: number;
  readonly headers: Record<string, string>;
  readonly body: Buffer | string;

  constructor(status: number, body: Buffer | string | object = "", headers: Record<string, string> = {}) {
    const isRaw = typeof body === "string" || Buffer.isBuffer(body);
    this.status = status;
    this.body = isRaw ? body : JSON.stringify(body);
    this.headers = isRaw ? headers : { "content-type": "application/json", ...headers };
  }

  static page(title: string, content: string): Answer {
    const style =
      "body{font:1rem/1.6 system-ui;max-width:32rem;margin:3rem auto;padding:0 1rem}button{font:inherit;margin:.25rem 0}";
    const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><style>${style}</style>`;
    return new Answer(200, `<!doctype html>${head}<h1>${title}</h1>${content}`, {
      "content-type": "text/html",
    });
  }
}

type Handler<Result = unknown> = (call: Call) => Result;

/** Handlers by method and path, such as "GET /users/:name"; "*" at the end takes the rest of the path. */
export type Routes<Result = unknown> = Record<string, Handler<Result>>;

export const CORS = {
  "access-control-allow-origin": "*",
  "access-control-allow-headers": "*, authorization",
  "access-control-allow-methods": "GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS",
  "access-control-expose-headers": "*",
  "access-control-max-age": "86400",
};

interface CompiledRoute<Result> {
  method: string;
  pattern: RegExp;
  handle: Handler<Result>;
}

function compile<Result>([key, handle]: [string, Handler<Result>]): CompiledRoute<Result> {
  const [method = "", path = ""] = key.split(" ");
  const source = path
    .replace(/[.+?^$()[\]\\]/g, "\\$&")
    .replace(/:(\w+)/g, "(?<$1>[^/]+)")
    .replace(/\*$/, "(?<rest>.*)");
  return { method, pattern: new RegExp(`^${source}$`), handle };
}

async function readBytes(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(Buffer.from(part));
  return Buffer.concat(parts);
}

/** Makes one function of many routes; it answers `undefined` when none fits. */
export function createRouter<Result = unknown>(routes: Routes<Result>): (call: Call) => Result | undefined {
  const compiled = Object.entries(routes).map((route) => compile(route));
  return (call) => {
    for (const { method, pattern, handle } of compiled) {
      const found = pattern.exec(call.path);
      if (found && method === call.method) return handle({ ...call, params: { ...found.groups } });
    }
    return undefined;
  };
}

export function readCall(request: IncomingMessage, site: string): Call {
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://localhost");
  return {
    method: request.method ?? "GET",
    site,
    path: decodeURIComponent(pathname),
    params: {},
    query: searchParams,
    headers: request.headers,
    readBytes: () => readBytes(request),
    readJson: async () => JSON.parse((await readBytes(request)).toString("utf8") || "{}"),
  };
}

export function send(response: ServerResponse, result: unknown): void {
  const answer = result instanceof Answer ? result : new Answer(200, Object(result ?? {}));
  response.writeHead(answer.status, { ...CORS, ...answer.headers }).end(answer.body);
}
