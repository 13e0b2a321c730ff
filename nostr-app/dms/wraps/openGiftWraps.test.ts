import type { NostrEvent } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { openGiftWraps } from "./openGiftWraps.ts";
import type { WrapWork } from "./wrapWork.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Opens a wrap a second. */
class SlowWorker extends EventTarget {
  postMessage({ giftWraps }: WrapWork): void {
    for (const [index, { id }] of giftWraps.entries()) {
      const data = [{ giftWrapId: id }];
      // The 40th answer of a batch comes after 40 seconds, beyond the 20-second limit, yet the
      // silence between two answers is one second.
      setTimeout(() => this.dispatchEvent(new MessageEvent("message", { data })), 1000 * (index + 1));
    }
  }
  terminate(): void {}
}

test("on a slow device workers are given the time they need: the page would take longer, and stand still", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("Worker", SlowWorker);
  const giftWraps = Array.from({ length: 120 }, (_, index): NostrEvent => {
    const id = String(index);
    return { id, pubkey: "", kind: 1059, created_at: 0, content: "", tags: [], sig: "" };
  });
  // Without keys the page itself would yield null, so the ids can only come from workers.
  const opening = openGiftWraps(giftWraps, []);
  await vi.advanceTimersByTimeAsync(120_000);
  expect((await opening).map((opened) => opened?.giftWrapId)).toEqual(giftWraps.map(({ id }) => id));
});
