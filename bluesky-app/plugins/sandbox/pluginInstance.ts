import { noop, SimpleUUID, TimeoutError, WindowedCounter, wait, withTimeout } from "../../core/utils.ts";
import { markUnanswered } from "../../network/api.ts";
import type { PluginManifest } from "../catalogue/sourceProvider.ts";
import { hidePluginModals } from "../drawing/pluginModals.ts";
import { hidePluginToasts } from "../drawing/pluginToasts.ts";
import type { RunningPlugin } from "../pluginHandler.ts";
import type { MessageToWorker } from "../protocol.ts";
import { isRecord, readText } from "../readers.ts";
import { SandboxedWorker } from "./sandboxedWorker.ts";
import { wrapWorkerSource } from "./workerSource.ts";

/** A slow line is no fault of the plugin. */
const LOADED_TIMEOUT_MS = 10_000;
const READY_TIMEOUT_MS = 2000;
const READY_STEPS = 10;
/** Far above what a busy plugin sends; one that never stops sending would take the page's time for good. */
const FLOOD = { windowMs: 5000, limit: 5000 };
/**
 * A slow page hears fewer in that time, though as many wait. So it asks the plugin something: one that never stops sending
 * never answers.
 */
const MOST_WITHOUT_ANSWER = 2000;
const NO_HANDLER = -1;

export type PluginMessage = Record<string, unknown>;
/** Takes a registration back. */
export type Undo = () => void;

export interface PluginMessageHandlers {
  onRegister(plugin: PluginInstance, message: PluginMessage): Undo | null;
  onHostCall(plugin: PluginInstance, message: PluginMessage): void;
  /** The plugin sends without end and has to be stopped. */
  onFlood(plugin: PluginInstance): void;
}

/** What a plugin runs in. */
export interface PluginWorker extends EventTarget {
  readonly whenLoaded?: Promise<unknown>;
  postMessage(payload: MessageToWorker): void;
  terminate(): void;
}

/** A page that doesn't come is no fault of the plugin; another try may get it. */
async function waitForSandbox({ whenLoaded }: PluginWorker): Promise<void> {
  try {
    await withTimeout(async () => whenLoaded, LOADED_TIMEOUT_MS);
  } catch (error) {
    markUnanswered(error);
    throw error;
  }
}

interface WaitingCall {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** One start of a plugin, until it is unloaded. */
export class PluginInstance implements RunningPlugin {
  readonly pluginId: string;
  readonly manifest: PluginManifest;
  readonly worker: PluginWorker;
  readonly disposers: Undo[] = [];
  readonly #handlers: PluginMessageHandlers;
  readonly #waitingCalls = new Map<unknown, WaitingCall>();
  readonly #callIds = new SimpleUUID();
  readonly #traffic = new WindowedCounter(FLOOD);
  #heardSinceQuestion = 0;
  #isQuestionOpen = false;
  #isUnloaded = false;
  #setReady: () => void = noop;
  #setFailed: (reason: Error) => void = noop;
  readonly whenReady = new Promise<void>((resolve, reject) => {
    this.#setReady = resolve;
    this.#setFailed = reject;
  });

  constructor(
    pluginId: string,
    manifest: PluginManifest,
    worker: PluginWorker,
    handlers: PluginMessageHandlers,
  ) {
    this.pluginId = pluginId;
    this.manifest = manifest;
    this.worker = worker;
    this.#handlers = handlers;
    this.whenReady.catch(noop);
    worker.addEventListener("message", (event) => {
      if (event instanceof MessageEvent) this.#receive(event.data);
    });
    worker.addEventListener("error", (event) => {
      if ("message" in event) console.error(`[plugins] "${pluginId}" worker error:`, event.message);
    });
  }

  /** Resolves to a plugin that has started, or fails and leaves nothing of it behind. */
  static async loadFromSource(
    pluginId: string,
    manifest: PluginManifest,
    source: string,
    handlers: PluginMessageHandlers,
    createWorker: (workerSource: string) => PluginWorker = (workerSource) =>
      new SandboxedWorker(workerSource),
  ): Promise<PluginInstance> {
    const worker = createWorker(await wrapWorkerSource(source));
    const plugin = new PluginInstance(pluginId, manifest, worker, handlers);
    try {
      await waitForSandbox(worker);
      return await plugin.waitForReady(READY_TIMEOUT_MS);
    } catch (error) {
      plugin.unload();
      throw error;
    }
  }

  /** While the page itself is held up it hears nothing, so that long pauses of its own count as short ones. */
  async waitForReady(limitMs: number): Promise<this> {
    const answer = this.whenReady.then(() => true);
    answer.catch(noop);
    for (let step = 0; step < READY_STEPS; step++) {
      if (await Promise.race([answer, wait(limitMs / READY_STEPS)])) return this;
    }
    throw new TimeoutError();
  }

  #receive(message: unknown): void {
    if (this.#isUnloaded) return;
    if (this.#traffic.record(null) || this.#isDeaf()) {
      this.#handlers.onFlood(this);
      return;
    }
    if (!isRecord(message)) return;
    switch (message.type) {
      case "ready":
        if (message.error) this.#setFailed(new Error(readText(message.error)));
        else this.#setReady();
        break;
      case "register": {
        const undo = this.#handlers.onRegister(this, message);
        if (undo) this.disposers.push(undo);
        break;
      }
      case "result":
        this.#settleCall(message);
        break;
      case "hostCall":
        this.#handlers.onHostCall(this, message);
    }
  }

  #isDeaf(): boolean {
    if (++this.#heardSinceQuestion <= MOST_WITHOUT_ANSWER) return false;
    if (this.#isQuestionOpen) return true;
    this.#heardSinceQuestion = 0;
    this.#isQuestionOpen = true;
    const settle = () => {
      this.#isQuestionOpen = false;
    };
    this.call(NO_HANDLER).then(settle, settle);
    return false;
  }

  #settleCall({ callId, value, error }: PluginMessage): void {
    const call = this.#waitingCalls.get(callId);
    if (!call) return;
    this.#waitingCalls.delete(callId);
    if (error) call.reject(new Error(readText(error)));
    else call.resolve(value);
  }

  /** There is no time limit; whoever can't wait sets one. */
  call(handlerId: number, ...args: unknown[]): Promise<unknown> {
    if (this.#isUnloaded) return Promise.reject(new Error("Plugin was unloaded"));
    const callId = this.#callIds.create();
    return new Promise((resolve, reject) => {
      this.#waitingCalls.set(callId, { resolve, reject });
      try {
        this.worker.postMessage({ type: "call", callId, handlerId, args });
      } catch (error) {
        this.#waitingCalls.delete(callId);
        reject(error);
      }
    });
  }

  sendEvent(event: string, data: Record<string, unknown>): void {
    if (!this.#isUnloaded) this.worker.postMessage({ type: "event", event, data });
  }

  /** Ends the plugin with all that it has added and all that it shows. Whoever waits for it is told. */
  unload(): void {
    if (this.#isUnloaded) return;
    this.#isUnloaded = true;
    const { pluginId } = this;
    const steps = [
      ...this.disposers.splice(0),
      () => hidePluginModals(pluginId),
      () => hidePluginToasts(pluginId),
    ];
    for (const step of steps) {
      try {
        step();
      } catch (error) {
        console.error(`[plugins] "${pluginId}" was not taken out completely:`, error);
      }
    }
    this.worker.terminate();
    const reason = new Error("Plugin was unloaded");
    this.#setFailed(reason);
    for (const { reject } of this.#waitingCalls.values()) reject(reason);
    this.#waitingCalls.clear();
  }
}
