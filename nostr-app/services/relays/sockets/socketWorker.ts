import { WaitingNotices } from "./waitingNotices.ts";
import type { SocketNotice, SocketOrder } from "./workerSockets.ts";

// Holds the connections to relays, so that a burst from many of them reaches the page bit by bit.
const sockets = new Map<number, WebSocket>();
const waiting = new WaitingNotices();
let isPageReady = true;

function tellPage(): void {
  if (!isPageReady) return;
  const turn = waiting.takeTurn();
  if (turn.length === 0) return;
  isPageReady = false;
  self.postMessage(turn);
}

function notice(...news: SocketNotice): void {
  const [id] = news;
  if (!waiting.add(news)) {
    close(id);
    waiting.add([id, "close"]);
  }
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
  waiting.forget(id);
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
