import type { IncomingMessage, RequestListener, Server, ServerResponse } from "node:http";
import type { ControlRule, HeldRequest, SeenRequest } from "../control.ts";

const MAX_SEEN = 5000;

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "content-type": "application/json", "access-control-allow-origin": "*" });
  response.end(JSON.stringify(body ?? {}));
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return Buffer.concat(parts).toString("utf8");
}

/** The server answers into the void; the connection ends once it has done its work. */
function loseAnswer(request: IncomingMessage, response: ServerResponse): void {
  response.writeHead = () => response;
  response.write = () => true;
  response.end = () => {
    request.socket.destroy();
    return response;
  };
}

/** Stands between a running server and its port, so that tests can decide what becomes of its requests. */
export function installGate(server: Server): void {
  const listeners = server.listeners("request") as RequestListener[];
  server.removeAllListeners("request");
  let rules: ControlRule[] = [];
  let seen: SeenRequest[] = [];
  const held = new Map<number, { request: HeldRequest; release: () => void }>();
  let nextId = 1;

  const hold = (url: string) =>
    new Promise<void>((release) => {
      const id = nextId++;
      held.set(id, { request: { id, url }, release });
    });

  async function control(request: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
    const [subject, id] = path.split("/");
    if (subject === "rules" && request.method === "POST") {
      rules.push(JSON.parse(await readBody(request)));
    } else if (subject === "rules" && request.method === "DELETE") {
      rules = [];
      for (const { release } of held.values()) release();
      held.clear();
    } else if (subject === "held" && id) {
      held.get(Number(id))?.release();
      held.delete(Number(id));
    } else if (subject === "held") {
      sendJson(
        response,
        200,
        [...held.values()].map((entry) => entry.request),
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
      const host = (request.headers.host ?? "").replace(/:\d+$/, "");
      seen.push({ method: request.method ?? "GET", host, url: address, proxy });
      if (seen.length > MAX_SEEN) seen.shift();
      const rule = rules.find(
        (each) =>
          address.includes(each.match) &&
          (!each.host || each.host === host) &&
          (!each.method || each.method === request.method) &&
          (!each.token || request.headers.authorization?.endsWith(each.token)) &&
          (!each.proxy || proxy?.endsWith(each.proxy)),
      );
      if (rule) {
        if (rule.times !== undefined && --rule.times <= 0) rules = rules.filter((each) => each !== rule);
        if (rule.hold) await hold(address);
        if (rule.delayMs) await new Promise((resolve) => setTimeout(resolve, rule.delayMs));
        if (rule.drop) {
          request.socket.destroy();
          return;
        }
        if (rule.answer) {
          sendJson(response, rule.answer.status, rule.answer.body);
          return;
        }
        if (rule.losesAnswer) loseAnswer(request, response);
      }
    }
    for (const listener of listeners) listener(request, response);
  }

  server.on("request", (request, response) => {
    handle(request, response).catch((error: unknown) => {
      console.error("[practice]", error);
      if (!response.headersSent) sendJson(response, 500, { error: "PracticeError", message: String(error) });
    });
  });
}
