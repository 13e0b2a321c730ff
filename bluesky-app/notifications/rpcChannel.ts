/*
 * Lets a tab ask the others over a BroadcastChannel and take the first answer. A question travels
 * as `{ method, params, id }` and its answer as `{ id, result }` on the same channel; the id ties
 * them together, and the missing `method` keeps an answer from being handled as a question.
 */
import { isObject } from "../core/utils.ts";

type Handler = (params: unknown) => unknown;

/** Questions and answers between the tabs of one origin. Null means that a tab has nothing to answer. */
export class RpcChannel {
  readonly name: string;
  readonly requestTimeoutMs: number;
  #channel: BroadcastChannel | null;
  readonly #handlers = new Map<string, Handler>();

  constructor(channel: BroadcastChannel, { requestTimeoutMs }: { requestTimeoutMs: number }) {
    this.name = channel.name;
    this.requestTimeoutMs = requestTimeoutMs;
    this.#channel = channel;
    channel.addEventListener("message", ({ data }: MessageEvent<unknown>) => void this.#answer(data));
  }

  onRequest(method: string, handler: Handler): void {
    this.#handlers.set(method, handler);
  }

  /** The first answer of another tab, or null when none comes in time. */
  request(method: string, params: unknown = null): Promise<unknown> {
    const channel = this.#channel;
    if (!channel) return Promise.resolve(null);
    const id = crypto.randomUUID();
    return new Promise((resolve) => {
      const finish = (result: unknown) => {
        clearTimeout(timer);
        channel.removeEventListener("message", onMessage);
        resolve(result);
      };
      const onMessage = ({ data }: MessageEvent<unknown>) => {
        if (isObject(data) && data.id === id) finish(data.result);
      };
      const timer = setTimeout(() => finish(null), this.requestTimeoutMs);
      // Listening starts before the question is posted, so no answer can slip by.
      channel.addEventListener("message", onMessage);
      channel.postMessage({ method, params, id });
    });
  }

  /**
   * A request that is still waiting gets no more messages and ends with null when its timer runs
   * out.
   */
  close(): void {
    this.#channel?.close();
    this.#channel = null;
    this.#handlers.clear();
  }

  async #answer(message: unknown): Promise<void> {
    if (!isObject(message) || typeof message.method !== "string") return;
    const { method, params = null, id = null } = message;
    const handler = this.#handlers.get(method);
    if (!handler) return;
    let result: unknown;
    try {
      result = await handler(params);
    } catch (error) {
      console.error(`[rpc:${this.name}] ${method} handler failed`, error);
      return;
    }
    // Posting an empty result would end the request in the asking tab before a tab that does have
    // an answer could send it.
    if (id === null || result === null || result === undefined) return;
    // The channel is read again here because it may have been closed while the handler was
    // running.
    this.#channel?.postMessage({ id, result });
  }
}
