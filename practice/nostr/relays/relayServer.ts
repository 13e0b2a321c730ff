/*
 * Runs every practice relay on one HTTP server and finds the right one by the host name of each
 * request. Plain requests get the information document, steer a relay through the control route,
 * or go on to `answerOthers`. Upgrades become a WebSocket with a `RelaySession`, which registers
 * itself with its relay. Relays for unknown names are made on first use and kept, so HTTP and
 * WebSocket calls for one name share the same state.
 */
import { createServer, type IncomingMessage, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import { Answer, type Call, createRouter, IDLE_LINE_MS, readCall, send } from "../../shared/http.ts";
import { PracticeRelay, type RelayDescription } from "./relay.ts";
import { RelaySession } from "./relaySession.ts";

/** Bytes. Most relays end a connection that brings longer messages. */
const MAX_MESSAGE_SIZE = 131_072;

export interface RelayServer {
  server: Server;
  port: number;
  getUrl(name: string): string;
  /** The relay of that name; an unused name gives a new, ordinary one without events. */
  getRelay(name: string): PracticeRelay;
  stop(): Promise<void>;
}

/** "harbour" of "harbour.localhost:4870". */
const getHostName = ({ headers }: IncomingMessage) =>
  (headers.host ?? "").replace(/\.?localhost(:\d+)?$/, "");

type Action = (relay: PracticeRelay, body: unknown) => unknown;

/** What a test can want of a relay. */
const ACTIONS: Record<string, Action> = {
  // Changes the behaviour in place and answers with the whole of it. Members that aren't named
  // keep their values.
  behaviour: (relay, change) => Object.assign(relay.behaviour, change),
  reset: (relay) => relay.reset(),
  // Goes through `publish`, so subscribers hear of the events; the answer lists what became of
  // each one. Signatures aren't checked on this way.
  events: (relay, events) => Array.isArray(events) && events.map((event) => relay.publish(event)),
  // `Object` turns a missing filter (null) into an empty one.
  stored: (relay, filter) => relay.store.query([Object(filter)]),
  forget: (relay) => relay.store.clear(),
  // Sends the list as it stands to every open connection, though delay and silence still apply.
  say: (relay, message) => {
    if (Array.isArray(message)) for (const session of relay.sessions) session.send(message);
  },
  drop: (relay) => relay.drop(),
  connections: (relay) => relay.sessions.size,
  // Empties the record too, so a second call tells only what came in between.
  seen: (relay) => relay.takeSeen(),
};

/**
 * All relays of the practice network behind one port, told apart by the first part of their host name. `answerOthers`
 * answers the requests to hosts that are no relays.
 */
export async function startRelays(
  descriptions: RelayDescription[],
  port = 0,
  answerOthers: (call: Call) => unknown = () => undefined,
): Promise<RelayServer> {
  const relays = new Map(descriptions.map((each) => [each.name, new PracticeRelay(each)]));

  function getRelay(name: string): PracticeRelay {
    // Whatever is made here is remembered below, or the next call for the name would begin with an
    // empty relay.
    const relay =
      relays.get(name) ??
      new PracticeRelay({ name, title: name || "Relay", description: "A relay for tests.", behaviour: {} });
    relays.set(name, relay);
    return relay;
  }

  const control = createRouter({
    async "POST /_relay/:name/:action"({ params: { name = "", action = "" }, readJson }) {
      const carryOut = ACTIONS[action];
      if (!carryOut) return new Answer(404, `No such action: ${action}`);
      // An action without a result gives null, because `JSON.stringify(undefined)` is no text.
      return new Answer(200, JSON.stringify(carryOut(getRelay(name), await readJson()) ?? null));
    },
  });

  async function answer(request: IncomingMessage): Promise<unknown> {
    // A bare "localhost:4870" gives the empty name, which `getRelay` takes like any other.
    const name = getHostName(request);
    if (request.method === "OPTIONS") return new Answer(204);
    // Asked before the routes, so this header gets the information document on any path.
    if (request.headers.accept?.includes("application/nostr+json")) {
      if (getRelay(name).behaviour.hidesInformation) return new Answer(404, "Please use a Nostr client");
      const information = JSON.stringify(getRelay(name).getInformation(request.headers.host ?? ""));
      return new Answer(200, information, { "content-type": "application/nostr+json" });
    }
    const call = readCall(request, name);
    return (
      (await control(call)) ??
      (await answerOthers(call)) ??
      new Answer(404, `Nothing answers ${call.path} here`)
    );
  }

  const server = createServer((request, response) => {
    answer(request).then(
      (result) => send(response, result),
      (error: unknown) => {
        // One failed request is logged and answered with 500; the server goes on.
        console.error(`[practice] ${request.headers.host}${request.url}:`, error);
        send(response, new Answer(500, { error: String(error) }));
      },
    );
  });
  server.keepAliveTimeout = IDLE_LINE_MS;
  // With `noServer` the library waits to be handed each connection, which leaves room to pick the
  // relay first.
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_SIZE });
  server.on("upgrade", (request, socket, head) => {
    const relay = getRelay(getHostName(request));
    // Refused before the handshake, so the answer is written to the raw socket as HTTP.
    // `closesAtOnce` below differs: there the handshake succeeds and the connection then ends.
    if (relay.behaviour.refusesConnections) {
      socket.end("HTTP/1.1 503 Service Unavailable\r\nconnection: close\r\n\r\n");
      return;
    }
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      if (relay.behaviour.closesAtOnce) webSocket.close();
      else new RelaySession(relay, webSocket, request.headers.host ?? "");
    });
  });
  await new Promise<void>((resolve, reject) => {
    // Must be set before `listen`, as a taken port is reported by this event and not thrown.
    server.once("error", (error: NodeJS.ErrnoException) => {
      const isTaken = error.code === "EADDRINUSE";
      reject(isTaken ? new Error(`Port ${port} is taken; the practice relays need another one`) : error);
    });
    server.listen(port, "127.0.0.1", resolve);
  });
  // Port 0 lets the system choose a free one, so the real number is known only now.
  const { port: actualPort } = server.address() as AddressInfo;

  return {
    server,
    port: actualPort,
    getUrl: (name) => `ws://${name}.localhost:${actualPort}/`,
    getRelay,
    stop: () =>
      new Promise((resolve) => {
        // WebSockets are ended first: `closeAllConnections` leaves upgraded connections alone, and
        // `close` would wait for them.
        for (const relay of relays.values()) relay.drop();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
