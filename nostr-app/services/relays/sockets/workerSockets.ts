import type { Socket } from "./relaySocket.ts";

/** What the page wants of a socket; "next" says that it has handled what it was told. */
export type SocketOrder = [order: "open" | "send" | "close" | "next", id: number, text: string];
/** What has happened to a socket; number 0 stands for the worker itself. */
export type SocketNotice = [id: number, event: "open" | "message" | "error" | "close", data?: unknown];

class WorkerSocket implements Socket {
  onopen: Socket["onopen"] = null;
  onerror: Socket["onerror"] = null;
  onclose: Socket["onclose"] = null;
  onmessage: Socket["onmessage"] = null;
  readonly #order: (order: SocketOrder[0], text?: string) => void;

  constructor(order: (order: SocketOrder[0], text?: string) => void) {
    this.#order = order;
  }

  send(text: string): void {
    this.#order("send", text);
  }

  close(): void {
    this.#order("close");
  }

  handle(event: SocketNotice[1], data: unknown): void {
    if (event === "message") this.onmessage?.(new MessageEvent("message", { data }));
    else if (event === "open") this.onopen?.(new Event("open"));
    else if (event === "error") this.onerror?.(new Event("error"));
    else this.onclose?.(new CloseEvent("close"));
  }
}

export function startSocketWorker(): Worker {
  return new Worker(new URL("./socketWorker.ts", import.meta.url), { type: "module", name: "sockets" });
}

/**
 * Sockets whose connections a worker holds: thousands of messages at once leave the page time to draw. Until the worker
 * is ready, and where none can be started, they are the page's own.
 */
export class WorkerSockets {
  isReady = false;
  readonly #sockets = new Map<number, WorkerSocket>();
  #worker: Worker | undefined;
  #lastId = 0;

  prepare(start = startSocketWorker): void {
    if (this.#worker) return;
    try {
      const worker = start();
      worker.addEventListener("message", ({ data }: MessageEvent<SocketNotice[]>) =>
        this.#handle(worker, data),
      );
      worker.addEventListener("error", (event) => {
        event.preventDefault();
        this.#giveUp(worker);
      });
      this.#worker = worker;
    } catch {
      // The page's own sockets do as well.
    }
  }

  create(url: string): Socket {
    const worker = this.#worker;
    if (!worker || !this.isReady) return new WebSocket(url);
    this.#lastId += 1;
    const id = this.#lastId;
    const order = (name: SocketOrder[0], text = "") => {
      if (name === "close") this.#sockets.delete(id);
      worker.postMessage([name, id, text] satisfies SocketOrder);
    };
    const socket = new WorkerSocket(order);
    this.#sockets.set(id, socket);
    order("open", url);
    return socket;
  }

  #handle(worker: Worker, notices: SocketNotice[]): void {
    for (const [id, event, data] of notices) {
      if (id === 0) this.isReady = true;
      try {
        this.#sockets.get(id)?.handle(event, data);
      } catch (error) {
        // One listener's fault must not hold up the others.
        reportError(error);
      }
    }
    worker.postMessage(["next", 0, ""] satisfies SocketOrder);
  }

  /** What it held is lost; who needs it connects anew. */
  #giveUp(worker: Worker): void {
    this.isReady = false;
    worker.terminate();
    const sockets = [...this.#sockets.values()];
    this.#sockets.clear();
    for (const socket of sockets) socket.handle("close", undefined);
  }
}
