import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import { PracticeRelay, type RelayDescription } from "./relay.ts";
import { RelaySession } from "./relaySession.ts";

const CORS = {
  "access-control-allow-origin": "*",
  "access-control-allow-headers": "*",
  "access-control-allow-methods": "GET, POST, OPTIONS",
};

export interface RelayServer {
  port: number;
  getUrl(name: string): string;
  /** The relay of that name; an unused name gives a new, ordinary one without events. */
  getRelay(name: string): PracticeRelay;
  stop(): Promise<void>;
}

/** "harbour" of "harbour.localhost:4870". */
const getRelayName = (host: string | undefined) => (host ?? "").replace(/\.?localhost(:\d+)?$/, "");

async function readJson(request: IncomingMessage) {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return JSON.parse(Buffer.concat(parts).toString("utf8") || "{}");
}

/** Carries out what a test wants of a relay. */
function control(relay: PracticeRelay, action: string, body: unknown) {
  switch (action) {
    case "behaviour":
      Object.assign(relay.behaviour, body);
      return {};
    case "reset":
      relay.reset();
      return {};
    case "events":
      if (Array.isArray(body)) for (const event of body) relay.publish(event);
      return {};
    case "stored":
      return relay.store.query([Object(body)]);
    case "forget":
      relay.store.clear();
      return {};
    case "say":
      if (Array.isArray(body)) for (const session of relay.sessions) session.send(body);
      return {};
    case "drop":
      relay.drop();
      return {};
    case "connections":
      return relay.sessions.size;
    case "seen":
      return relay.takeSeen();
    default:
      throw new Error(`No such action: ${action}`);
  }
}

/** All relays of the practice network behind one port, told apart by the first part of their host name. */
export async function startRelays(descriptions: RelayDescription[], port = 0): Promise<RelayServer> {
  const relays = new Map(descriptions.map((each) => [each.name, new PracticeRelay(each)]));

  function getRelay(name: string): PracticeRelay {
    const relay =
      relays.get(name) ??
      new PracticeRelay({ name, title: name || "Relay", description: "A relay for tests.", behaviour: {} });
    relays.set(name, relay);
    return relay;
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const send = (status: number, type: string, text: string) => {
      response.writeHead(status, { ...CORS, "content-type": type }).end(text);
    };
    const [, marker, name = "", action = ""] = (request.url ?? "/").split("/");
    if (request.method === "OPTIONS") send(204, "text/plain", "");
    else if (marker === "_control") {
      const result = control(getRelay(name), action, await readJson(request));
      send(200, "application/json", JSON.stringify(result));
    } else {
      const relay = getRelay(getRelayName(request.headers.host));
      if (request.headers.accept?.includes("application/nostr+json")) {
        send(200, "application/nostr+json", JSON.stringify(relay.getInformation()));
      } else send(200, "text/plain", `${relay.description.title}: reach it with a Nostr client.`);
    }
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      response.writeHead(500, CORS).end(String(error));
    });
  });
  const sockets = new WebSocketServer({ noServer: true });
  server.on("upgrade", (request, socket, head) => {
    const host = request.headers.host ?? "";
    const relay = getRelay(getRelayName(host));
    if (relay.behaviour.refusesConnections) {
      socket.end("HTTP/1.1 503 Service Unavailable\r\nconnection: close\r\n\r\n");
      return;
    }
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      if (relay.behaviour.closesAtOnce) webSocket.close();
      else new RelaySession(relay, webSocket, host);
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  const { port: actualPort } = server.address() as AddressInfo;

  return {
    port: actualPort,
    getUrl: (name) => `ws://${name}.localhost:${actualPort}/`,
    getRelay,
    stop: () =>
      new Promise((resolve) => {
        for (const relay of relays.values()) relay.drop();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
