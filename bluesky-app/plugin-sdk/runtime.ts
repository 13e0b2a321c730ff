import { SimpleUUID } from "../core/utils/identifiers.ts";
import {
  getErrorMessage,
  type HandlerId,
  type HostMethods,
  type MessageFromWorker,
  type MessageToWorker,
  type Outcome,
} from "../plugins/protocol.ts";

/** A function of the plugin that the client calls by its number, with whatever the protocol says for its kind. */
// biome-ignore lint/suspicious/noExplicitAny: the kinds differ in their arguments
export type Handler = (...args: any[]) => unknown;

interface PendingHostCall {
  resolve(value: unknown): void;
  reject(error: unknown): void;
}

/** Numbers everything in this worker, so that no two things share one. */
export const uuid = new SimpleUUID();
/** Handlers stay: the client keeps drawings and may call any of their handlers later. */
const callHandlers = new Map<HandlerId, Handler>();
const pendingHostCalls = new Map<number, PendingHostCall>();
export const openModals = new Map<unknown, { onClose(): void }>();

export function post(message: MessageFromWorker): void {
  self.postMessage(message);
}

export function addHandler(handler: Handler): HandlerId {
  const handlerId = uuid.create();
  callHandlers.set(handlerId, handler);
  return handlerId;
}

/** Calls a method of the client. There is no time limit: some wait for the user. */
export function hostCall<Name extends keyof HostMethods>(
  method: Name,
  ...args: Parameters<HostMethods[Name]>
): Promise<ReturnType<HostMethods[Name]>> {
  const hostCallId = uuid.create();
  return new Promise((resolve, reject) => {
    // The client is the one side whose answers need no check: it sends what `HostMethods` says.
    const resolveAnswer = (value: unknown) => resolve(value as ReturnType<HostMethods[Name]>);
    pendingHostCalls.set(hostCallId, { resolve: resolveAnswer, reject });
    try {
      post({ type: "hostCall", method, hostCallId, args });
    } catch (error) {
      pendingHostCalls.delete(hostCallId);
      reject(error);
    }
  });
}

/** A word for the kind of a value, for error texts. */
export function describeValue(value: unknown): string {
  if (value === null) return "null";
  if (typeof value !== "object") return typeof value;
  return value.constructor?.name || "object";
}

async function answerCall(callId: number, handlerId: HandlerId, args: unknown[]): Promise<void> {
  const handler = callHandlers.get(handlerId);
  if (!handler) {
    post({ type: "result", callId, error: `unknown handler ${handlerId}` });
    return;
  }
  try {
    post({ type: "result", callId, value: await handler(...args) });
  } catch (failure) {
    // Also when the value can't be copied.
    post({ type: "result", callId, error: getErrorMessage(failure) });
  }
}

function settleHostCall(hostCallId: number, outcome: Outcome): void {
  const pending = pendingHostCalls.get(hostCallId);
  if (!pending) return;
  pendingHostCalls.delete(hostCallId);
  if ("error" in outcome && outcome.error) pending.reject(new Error(outcome.error));
  else pending.resolve("value" in outcome ? outcome.value : undefined);
}

function closeDismissedModal(modalId: unknown): void {
  const modal = openModals.get(modalId);
  if (!modal) return;
  openModals.delete(modalId);
  modal.onClose();
}

function receive(message: MessageToWorker | null): void {
  switch (message?.type) {
    case "call":
      answerCall(message.callId, message.handlerId, message.args);
      break;
    case "hostResult":
      settleHostCall(message.hostCallId, message);
      break;
    case "event":
      if (message.event === "modalDismissed") closeDismissedModal(message.data.modalId);
  }
}

self.addEventListener("message", ({ data }: MessageEvent<MessageToWorker | null>) => receive(data));
