import { RpcChannel } from "./rpcChannel.ts";

const CHANNEL_NAME = "active-tab-monitor";
const DEFAULT_REPLY_TIMEOUT_MS = 100;

export interface ActiveTabMonitor {
  /** Whether the user is looking at any tab of the client. */
  isAnyTabActive(): Promise<boolean>;
  stop(): void;
}

const isThisTabActive = () => document.visibilityState === "visible" && document.hasFocus();

/** Answers the other tabs for this one, and asks them. Call it once a page: a second channel would answer the first. */
export function startActiveTabMonitor({
  replyTimeoutMs = DEFAULT_REPLY_TIMEOUT_MS,
}: {
  replyTimeoutMs?: number;
} = {}): ActiveTabMonitor {
  if (typeof BroadcastChannel === "undefined") {
    console.warn("[activeTabMonitor] BroadcastChannel unavailable");
    return { isAnyTabActive: async () => isThisTabActive(), stop: () => {} };
  }
  const rpc = new RpcChannel(new BroadcastChannel(CHANNEL_NAME), { requestTimeoutMs: replyTimeoutMs });
  rpc.onRequest("isTabActive", () => isThisTabActive() || null);
  return {
    isAnyTabActive: async () => isThisTabActive() || (await rpc.request("isTabActive")) === true,
    stop: () => rpc.close(),
  };
}
