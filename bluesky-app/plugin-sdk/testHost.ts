import { onTestFinished } from "vitest";
import type { MessageFromWorker, MessageToWorker } from "../plugins/protocol.ts";
import { bundleSdk, TestWorker } from "./testWorker.ts";

type Sent<Type extends MessageFromWorker["type"]> = Extract<MessageFromWorker, { type: Type }>;
type HostMethod = (...args: unknown[]) => unknown;

/** The client's end of a plugin's worker: keeps what the plugin sends and answers its calls. */
export class TestHost {
  readonly messages: MessageFromWorker[] = [];
  readonly #worker: TestWorker;
  readonly #methods: Record<string, HostMethod>;
  readonly #calls = new Map<number, (result: Sent<"result">) => void>();
  #nextCallId = 0;
  /** The plugin has started, or has failed to. */
  readonly ready: Promise<Sent<"ready">>;
  #setReady: (message: Sent<"ready">) => void = () => {};

  constructor(worker: TestWorker, methods: Record<string, HostMethod> = {}) {
    this.#worker = worker;
    this.#methods = { getCurrentUser: () => null, ...methods };
    this.ready = new Promise((resolve) => {
      this.#setReady = resolve;
    });
    worker.addEventListener("message", (event) => {
      if (event instanceof MessageEvent) this.#receive(event.data);
    });
  }

  send(message: MessageToWorker): void {
    this.#worker.postMessage(message);
  }

  /** The plugin's whole answer, failures too. */
  async call(handlerId: number, ...args: unknown[]): Promise<Sent<"result">> {
    const callId = this.#nextCallId++;
    const answer = new Promise<Sent<"result">>((resolve) => this.#calls.set(callId, resolve));
    this.send({ type: "call", callId, handlerId, args });
    return answer;
  }

  /** Resolves when the plugin has heard all that was sent and what it said to that has arrived. */
  async flush(): Promise<void> {
    await this.call(-1);
  }

  list<Type extends MessageFromWorker["type"]>(type: Type): Sent<Type>[] {
    return this.messages.filter((message): message is Sent<Type> => message.type === type);
  }

  /** The arguments of every call of one of the client's methods. */
  listCalls(method: string): unknown[][] {
    return this.list("hostCall").flatMap((message) => (message.method === method ? [message.args] : []));
  }

  async #receive(message: MessageFromWorker): Promise<void> {
    if (message.type === "result") {
      this.#calls.get(message.callId)?.(message);
      return;
    }
    this.messages.push(message);
    if (message.type === "ready") this.#setReady(message);
    if (message.type !== "hostCall" || message.hostCallId === undefined) return;
    const { hostCallId } = message;
    try {
      this.send({
        type: "hostResult",
        hostCallId,
        value: await this.#methods[message.method]?.(...message.args),
      });
    } catch (error) {
      this.send({ type: "hostResult", hostCallId, error: String((error as Error).message) });
    }
  }
}

let sdkSource: Promise<string> | undefined;

/** A new worker with the SDK, and a plugin's own script after it. */
export async function startWorker({
  pluginSource = "",
  methods,
}: {
  pluginSource?: string;
  methods?: Record<string, HostMethod>;
} = {}) {
  sdkSource ??= bundleSdk();
  const worker = new TestWorker(`${await sdkSource}\n${pluginSource}`);
  onTestFinished(() => worker.terminate());
  return { sdk: worker.sdk, host: new TestHost(worker, methods) };
}
