import type { Socket } from "./relaySocket.ts";

/** A socket whose other end is the test. */
export class TestSocket implements Socket {
  onopen: Socket["onopen"] = null;
  onerror: Socket["onerror"] = null;
  onclose: Socket["onclose"] = null;
  onmessage: Socket["onmessage"] = null;
  readonly url: string;
  readonly sent: unknown[][] = [];
  isClosed = false;
  readonly #refusedIds = new Set<unknown>();

  constructor(url: string) {
    this.url = url;
  }

  send(data: string): void {
    this.sent.push(JSON.parse(data));
  }

  close(): void {
    this.isClosed = true;
  }

  /** The ids of the subscriptions that the client asked for. */
  get subscriptionIds(): unknown[] {
    return this.sent.filter(([type]) => type === "REQ").map(([, id]) => id);
  }

  /** Of those the ones that nobody has closed. */
  get openIds(): unknown[] {
    const open = new Set<unknown>();
    for (const [type, id] of this.sent) {
      if (type === "REQ") open.add(id);
      else if (type === "CLOSE") open.delete(id);
    }
    return [...open].filter((id) => !this.#refusedIds.has(id));
  }

  open(): void {
    this.onopen?.(new Event("open"));
  }

  refuse(): void {
    this.onerror?.(new Event("error"));
  }

  drop(): void {
    this.isClosed = true;
    this.onclose?.(Object.assign(new Event("close"), { code: 1006, reason: "", wasClean: false }));
  }

  say(...message: unknown[]): void {
    if (message[0] === "CLOSED") this.#refusedIds.add(message[1]);
    this.onmessage?.(new MessageEvent("message", { data: JSON.stringify(message) }));
  }
}

/** Collects the sockets that the client opens, the newest last. */
export function createTestSockets(onDial?: (socket: TestSocket) => void) {
  const sockets: TestSocket[] = [];
  const websocketImplementation = class extends TestSocket {
    constructor(url: string) {
      super(url);
      sockets.push(this);
      if (onDial) queueMicrotask(() => onDial(this));
    }
  };
  return { sockets, websocketImplementation };
}
