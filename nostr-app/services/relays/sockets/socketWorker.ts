import type { SocketNotice, SocketOrder } from "./workerSockets.ts";

/** The page handles so many in a few milliseconds, and can draw before the next ones. */
const NOTICES_PER_TURN = 64;

// Holds the connections to relays, so that a burst from many of them reaches the page bit by bit.
const sockets = new Map<number, WebSocket>();
let waiting: SocketNotice[] = [];
let isPageReady = true;

function tellPage(): void {
  if (!isPageReady || waiting.length === 0) return;
  isPageReady = false;
  self.postMessage(waiting.slice(0, NOTICES_PER_TURN));
  waiting = waiting.slice(NOTICES_PER_TURN);
}

function notice(...news: SocketNotice): void {
  waiting.push(news);
  tellPage();
}

function open(id: number, url: string): void {
  try {
    const socket = new WebSocket(url);
    sockets.set(id, socket);
    socket.onopen = () => notice(id, "open");
    socket.onmessage = ({ data }) => notice(id, "message", data);
    socket.onerror = () => notice(id, "error");
    socket.onclose = () => notice(id, "close");
  } catch {
    notice(id, "error");
  }
}

function close(id: number): void {
  const socket = sockets.get(id);
  if (!socket) return;
  sockets.delete(id);
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
  socket.close();
  waiting = waiting.filter(([other]) => other !== id);
}

self.addEventListener("message", ({ data }: MessageEvent<SocketOrder>) => {
  const [order, id, text] = data;
  if (order === "open") open(id, text);
  else if (order === "send") sockets.get(id)?.send(text);
  else if (order === "close") close(id);
  else {
    isPageReady = true;
    tellPage();
  }
});
notice(0, "open");
