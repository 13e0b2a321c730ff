import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from "node:http";
import { IDLE_LINE_MS } from "../../shared/http.ts";

export interface Call {
  method: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** The path, without the query. */
  path: string;
  readBytes(): Promise<Buffer>;
  readJson(): Promise<Record<string, unknown>>;
}

/** An answer that isn't JSON. */
export class RawAnswer {
  readonly status: number;
  readonly headers: Record<string, string | number>;
  readonly body: Buffer | string;

  constructor(body: Buffer | string, headers: Record<string, string | number>, status = 200) {
    this.body = body;
    this.headers = headers;
    this.status = status;
  }
}

/** A refusal as the network's methods word it. */
export class ServiceError extends Error {
  readonly status: number;
  readonly body: Record<string, unknown>;

  constructor(error: string, message: string, status = 400, more: Record<string, unknown> = {}) {
    super(message);
    this.status = status;
    this.body = { error, message, ...more };
  }
}

export type Route = (call: Call) => unknown;

/** Answers by path; a path that ends in "/" answers everything below it. */
export type Routes = Record<string, Route>;

const CORS = {
  "access-control-allow-origin": "*",
  "access-control-allow-headers": "*, authorization, content-type, atproto-accept-labelers",
  "access-control-allow-methods": "GET, HEAD, POST, OPTIONS",
  "access-control-expose-headers": "*",
  "access-control-max-age": "86400",
};

async function readBytes(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(Buffer.from(part));
  return Buffer.concat(parts);
}

function findRoute(routes: Routes, path: string): Route | undefined {
  const exact = routes[path];
  if (exact) return exact;
  return Object.entries(routes).find(([prefix]) => prefix.endsWith("/") && path.startsWith(prefix))?.[1];
}

export function getParameter({ query }: Call, name: string): string {
  const value = query.get(name);
  if (!value) throw new ServiceError("InvalidRequest", `Params must have the property "${name}"`);
  return value;
}

export function getLimit({ query }: Call, fallback: number, most = 100): number {
  const limit = Number(query.get("limit") ?? fallback);
  if (!Number.isInteger(limit) || limit < 1 || limit > most) {
    throw new ServiceError("InvalidRequest", `limit must be from 1 to ${most}`);
  }
  return limit;
}

async function answer(routes: Routes, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://localhost");
  const path = decodeURIComponent(pathname);
  try {
    const route = findRoute(routes, path);
    if (!route) throw new ServiceError("MethodNotImplemented", `Nothing answers ${path}`, 501);
    const result = await route({
      method: request.method ?? "GET",
      query: searchParams,
      headers: request.headers,
      path,
      readBytes: () => readBytes(request),
      readJson: async () => JSON.parse((await readBytes(request)).toString("utf8")),
    });
    if (result instanceof RawAnswer) {
      response.writeHead(result.status, { ...CORS, ...result.headers });
      response.end(result.body);
      return;
    }
    response.writeHead(200, { ...CORS, "content-type": "application/json" });
    response.end(JSON.stringify(result ?? {}));
  } catch (error) {
    if (!(error instanceof ServiceError)) console.error(`[practice] ${path}:`, error);
    const [status, body] =
      error instanceof ServiceError
        ? [error.status, error.body]
        : [500, { error: "InternalServerError", message: String(error) }];
    response.writeHead(status, { ...CORS, "content-type": "application/json" });
    response.end(JSON.stringify(body));
  }
}

export async function serveRoutes(routes: Routes, port: number): Promise<Server> {
  const server = createServer((request, response) => {
    if (request.method === "OPTIONS") {
      response.writeHead(204, CORS);
      response.end();
      return;
    }
    void answer(routes, request, response);
  });
  server.keepAliveTimeout = IDLE_LINE_MS;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, resolve);
  });
  return server;
}
