import type { Filter } from "nostr-tools/filter";
import type { EarlyQuestion, EarlyRelay } from "./earlyQuestions.ts";
import type { Socket } from "./relaySocket.ts";

/** Whether all that one filter describes is among the answers to the other. */
function isCovered(wanted: Filter, asked: Filter): boolean {
  const { authors, kinds, ...others } = wanted;
  return (
    Object.keys(others).length === 0 &&
    asked.limit === undefined &&
    authors !== undefined &&
    kinds !== undefined &&
    authors.every((author) => asked.authors?.includes(author)) &&
    kinds.every((kind) => asked.kinds?.includes(kind))
  );
}

/**
 * A connection that the page opened before the client's code was there. Who asks what was asked then gets those answers,
 * among which may be more than was wanted.
 */
class EarlySocket implements Socket {
  onopen: Socket["onopen"] = null;
  onerror: Socket["onerror"] = null;
  onclose: Socket["onclose"] = null;
  onmessage: Socket["onmessage"] = null;
  readonly #relay: EarlyRelay;
  /** What ends the answers to a request that the relay doesn't know of. */
  readonly #endings = new Map<string, () => void>();
  #hasSpoken = false;

  constructor(relay: EarlyRelay) {
    this.#relay = relay;
    const { socket } = relay;
    socket.onclose = (event) => this.onclose?.(event);
    socket.onerror = (event) => this.onerror?.(event);
    if (socket.readyState === WebSocket.OPEN) queueMicrotask(() => this.#open());
    else socket.onopen = () => this.#open();
  }

  #open(): void {
    this.onopen?.(new Event("open"));
    for (const remark of this.#relay.remarks) this.#tell(remark);
    this.#relay.onremark = (remark) => this.#tell(remark);
  }

  #tell(data: string): void {
    this.onmessage?.(new MessageEvent("message", { data }));
  }

  #answerFrom({ id: earlyId, answers, takers }: EarlyQuestion, id: string): void {
    const take = (answer: string) => {
      if (this.#endings.has(id)) this.#tell(answer.replace(JSON.stringify(earlyId), JSON.stringify(id)));
    };
    const known = [...answers];
    takers.add(take);
    this.#endings.set(id, () => takers.delete(take));
    queueMicrotask(() => {
      for (const answer of known) take(answer);
    });
  }

  #findQuestion(filters: Filter[]): EarlyQuestion | undefined {
    const [filter] = filters;
    if (!filter || filters.length > 1 || !globalThis.earlyRelays) return undefined;
    return this.#relay.questions.find((asked) => isCovered(filter, asked.filter));
  }

  send(text: string): void {
    const [type, id, ...filters]: [string, string, ...Filter[]] = JSON.parse(text);
    const end = this.#endings.get(id);
    end?.();
    this.#endings.delete(id);
    // What is asked twice has got no answer: the page's question may be lost.
    const question = type === "REQ" && !end ? this.#findQuestion(filters) : undefined;
    if (question) this.#answerFrom(question, id);
    else if (type === "REQ" || !end) {
      this.#hasSpoken = true;
      this.#relay.socket.send(text);
    }
  }

  /** Unless the relay has heard of the client, who comes next can have it all again. */
  close(): void {
    const { socket } = this.#relay;
    for (const end of this.#endings.values()) end();
    this.#endings.clear();
    socket.onopen = socket.onclose = socket.onerror = null;
    this.#relay.onremark = undefined;
    if (this.#hasSpoken || !globalThis.earlyRelays) socket.close();
    else globalThis.earlyRelays.set(socket.url, this.#relay);
  }
}

/** The page's early connection to this address, if there is one that nobody has taken yet. */
export function takeEarlySocket(url: string): Socket | undefined {
  const { href } = new URL(url);
  const relay = globalThis.earlyRelays?.get(href);
  globalThis.earlyRelays?.delete(href);
  return relay && relay.socket.readyState <= WebSocket.OPEN ? new EarlySocket(relay) : undefined;
}

/** From now on everybody asks anew: whoever changes a list needs its newest version. */
export function forgetEarlyAnswers(): void {
  globalThis.earlyRelays = undefined;
}
