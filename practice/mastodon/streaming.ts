import type { Server as HttpServer } from "node:http";
import { type WebSocket, WebSocketServer } from "ws";
import type { Ask } from "./api/ask.ts";
import { Input } from "./api/ask.ts";
import { showNotice } from "./api/notifications.ts";
import { getLogins } from "./api/oauth.ts";
import { isForHome } from "./api/timelines.ts";
import { showStatus } from "./entities/status.ts";
import type { Server, World, WorldEvent } from "./world.ts";

interface Listener {
  socket: WebSocket;
  server: Server;
  viewer: string;
  streams: Set<string>;
}

/** What a listener is told of an event, as the name and payload of a stream's message. */
function describe(
  world: World,
  { server, viewer }: Listener,
  event: WorldEvent,
): [string, string] | undefined {
  const ask: Ask = {
    world,
    server,
    viewer,
    token: null,
    scopes: [],
    params: {},
    input: new Input({}),
    call: {
      method: "GET",
      site: "",
      path: "",
      params: {},
      query: new URLSearchParams(),
      headers: {},
      readBytes: async () => Buffer.alloc(0),
      readJson: async () => ({}),
    },
  };
  if (event.type === "notice") {
    const { notice } = event;
    const isMeant = notice.to === viewer && !notice.isFiltered;
    return isMeant ? ["notification", JSON.stringify(showNotice(ask, notice))] : undefined;
  }
  if (event.type === "filters") return event.actor === viewer ? ["filters_changed", ""] : undefined;
  const { post } = event;
  if (event.type === "delete") return server.knows(post.uri) ? ["delete", server.getId(post.uri)] : undefined;
  if (!server.knows(post.uri) || !isForHome(world, viewer, post)) return undefined;
  return [event.type === "edit" ? "status.update" : "update", JSON.stringify(showStatus(ask, post))];
}

/** News of the home timeline and of notifications over web sockets. */
export function startStreaming(world: World, http: HttpServer): { stop(): void } {
  const sockets = new WebSocketServer({
    noServer: true,
    handleProtocols: (protocols) => [...protocols][0] ?? false,
  });
  const listeners = new Set<Listener>();

  http.on("upgrade", (request, socket, head) => {
    const name = (request.headers.host ?? "").replace(/\.?localhost(:\d+)?$/, "");
    const server = world.servers.find(({ kind }) => kind.name === name);
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://localhost");
    const token =
      searchParams.get("access_token") ??
      String(request.headers["sec-websocket-protocol"] ?? "")
        .split(",")[0]
        ?.trim();
    const login = getLogins(world).tokens.get(token ?? "");
    if (!server || !login || login.server !== name || !pathname.startsWith("/api/v1/streaming")) {
      socket.end("HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n");
      return;
    }
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      const stream = searchParams.get("stream");
      const listener = {
        socket: webSocket,
        server,
        viewer: login.actor,
        streams: new Set(stream ? [stream] : []),
      };
      listeners.add(listener);
      webSocket.on("close", () => listeners.delete(listener));
      webSocket.on("error", () => webSocket.terminate());
      webSocket.on("message", (data) => {
        const { type, stream: named } = JSON.parse(String(data));
        if (type === "subscribe") listener.streams.add(String(named));
        if (type === "unsubscribe") listener.streams.delete(String(named));
      });
    });
  });

  const tell = (event: WorldEvent) => {
    for (const listener of listeners) {
      const streams = event.type === "notice" ? ["user", "user:notification"] : ["user"];
      const heard = streams.filter((name) => listener.streams.has(name));
      const told = heard.length > 0 ? describe(world, listener, event) : undefined;
      for (const name of told ? heard : []) {
        listener.socket.send(JSON.stringify({ stream: [name], event: told?.[0], payload: told?.[1] }));
      }
    }
  };
  world.listeners.add(tell);
  return {
    stop() {
      world.listeners.delete(tell);
      for (const { socket } of listeners) socket.terminate();
    },
  };
}
