import type { IncomingMessage, RequestListener, Server, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import type { ControlRule, HeldRequest, SeenRequest } from "../control.ts";

const MAX_SEEN = 5000;

export function sendJson(
  response: ServerResponse,
  status: number,
  body: unknown,
  headers: Record<string, string> = {},
): void {
  response.writeHead(status, {
    "content-type": "application/json",
    "access-control-allow-origin": "*",
    "access-control-expose-headers": "*",
    ...headers,
  });
  response.end(JSON.stringify(body ?? {}));
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return Buffer.concat(parts).toString("utf8");
}

/** The server answers into the void; the connection ends once it has done its work. Browsers may have left it sooner. */
function loseAnswer({ socket }: IncomingMessage, response: ServerResponse): void {
  response.writeHead = () => response;
  response.write = () => true;
  response.end = () => {
    socket.destroy();
    return response;
  };
}

const getHost = (request: IncomingMessage) => (request.headers.host ?? "").replace(/:\d+$/, "");

function isMeant(rule: Omit<ControlRule, "times">, request: IncomingMessage): boolean {
  const { url = "/", method, headers } = request;
  const holdsToken = (token: string) =>
    headers.authorization?.endsWith(token) ||
    headers["sec-websocket-protocol"]?.includes(token) ||
    url.includes(`access_token=${encodeURIComponent(token)}`);
  return (
    url.includes(rule.match) &&
    (!rule.host || rule.host === getHost(request)) &&
    (!rule.method || rule.method === method) &&
    (!rule.token || Boolean(holdsToken(rule.token))) &&
    (!rule.origin || rule.origin === headers.origin) &&
    (!rule.proxy || Boolean(headers["atproto-proxy"]?.toString().endsWith(rule.proxy)))
  );
}

/** Stands between a running server and its port, so that tests can decide what becomes of its requests. */
export function installGate(server: Server): void {
  const listeners = server.listeners("request") as RequestListener[];
  server.removeAllListeners("request");
  let rules: { owner: string; rule: ControlRule }[] = [];
  let seen: SeenRequest[] = [];
  const held = new Map<number, { owner: string; request: HeldRequest; release: () => void }>();
  let nextId = 1;

  const hold = (owner: string, url: string) =>
    new Promise<void>((release) => {
      const id = nextId++;
      held.set(id, { owner, request: { id, url }, release });
    });

  function takeRule(request: IncomingMessage): { owner: string; rule: ControlRule } | undefined {
    const found = rules.find(({ rule }) => isMeant(rule, request));
    if (found?.rule.times !== undefined && --found.rule.times <= 0) {
      rules = rules.filter((each) => each !== found);
    }
    return found;
  }

  const answering = new Set<ServerResponse>();
  const endLine = (response: ServerResponse) => {
    if (!response.headersSent) response.setHeader("connection", "close");
  };

  /**
   * What a browser has sent over a line that it had used before, and got no answer to, it sends again by itself, so that a
   * post would be there several times: while answers get lost each request has a line of its own.
   */
  function endUsedLines(): void {
    for (const response of answering) endLine(response);
    server.closeIdleConnections();
  }

  async function control(request: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
    const [subject, id] = path.split("/");
    const owner = String(request.headers["practice-owner"] ?? "");
    if (subject === "rules" && request.method === "POST") {
      const rule: ControlRule = JSON.parse(await readBody(request));
      rules.push({ owner, rule });
      if (rule.losesAnswer) endUsedLines();
    } else if (subject === "rules" && request.method === "DELETE") {
      rules = rules.filter((each) => each.owner !== owner);
      for (const [key, each] of held) {
        if (each.owner !== owner) continue;
        each.release();
        held.delete(key);
      }
    } else if (subject === "streams") {
      const rule = JSON.parse(await readBody(request));
      for (const [socket, opened] of streams) if (isMeant(rule, opened)) socket.destroy();
    } else if (subject === "held" && id) {
      held.get(Number(id))?.release();
      held.delete(Number(id));
    } else if (subject === "held") {
      const own = [...held.values()].filter((each) => each.owner === owner);
      sendJson(
        response,
        200,
        own.map((each) => each.request),
      );
      return;
    } else if (subject === "seen") {
      sendJson(response, 200, seen);
      seen = [];
      return;
    }
    sendJson(response, 200, {});
  }

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = request.url ?? "/";
    if (address.startsWith("/_control/")) {
      await control(request, response, address.slice("/_control/".length));
      return;
    }
    if (request.method !== "OPTIONS") {
      const proxy = request.headers["atproto-proxy"]?.toString() ?? null;
      seen.push({ method: request.method ?? "GET", host: getHost(request), url: address, proxy });
      if (seen.length > MAX_SEEN) seen.shift();
      const { owner, rule } = takeRule(request) ?? {};
      if (owner !== undefined && rule) {
        if (rule.hold) await hold(owner, address);
        if (rule.delayMs) await new Promise((resolve) => setTimeout(resolve, rule.delayMs));
        if (rule.drop) {
          request.socket.destroy();
          return;
        }
        if (rule.answer) {
          sendJson(response, rule.answer.status, rule.answer.body, rule.answer.headers);
          return;
        }
        if (rule.losesAnswer) loseAnswer(request, response);
      }
    }
    for (const listener of listeners) listener(request, response);
  }

  server.on("request", (request, response) => {
    answering.add(response);
    response.once("close", () => answering.delete(response));
    if (rules.some(({ rule }) => rule.losesAnswer)) endLine(response);
    handle(request, response).catch((error: unknown) => {
      console.error("[practice]", error);
      if (!response.headersSent) sendJson(response, 500, { error: "PracticeError", message: String(error) });
    });
  });

  const streams = new Map<Duplex, IncomingMessage>();
  const openers = server.listeners("upgrade");
  if (openers.length === 0) return;
  server.removeAllListeners("upgrade");
  server.on("upgrade", (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const rule = takeRule(request)?.rule;
    if (rule?.drop || rule?.answer) {
      socket.end(rule.answer ? `HTTP/1.1 ${rule.answer.status} Practice\r\nconnection: close\r\n\r\n` : "");
      return;
    }
    streams.set(socket, request);
    socket.once("close", () => streams.delete(socket));
    for (const open of openers) open.call(server, request, socket, head);
  });
}
