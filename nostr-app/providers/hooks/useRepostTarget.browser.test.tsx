/*
 * Draws the hook with several reposts of one note and records the target of each drawing, so that
 * a gap of a single drawing is caught as well.
 */
import { finalizeEvent, generateSecretKey, type NostrEvent } from "nostr-tools/pure";
import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createTestProviders } from "../testProviders.tsx";
import { useRepostTarget } from "./useRepostTarget.ts";

test("a reposted note stays when relays bring the repost again, or a newer one", async () => {
  const note = finalizeEvent({ kind: 1, created_at: 1, content: "Lit", tags: [] }, generateSecretKey());
  const repost = (created_at: number) =>
    finalizeEvent(
      { kind: 6, created_at, content: JSON.stringify(note), tags: [["e", note.id]] },
      generateSecretKey(),
    );
  const first = repost(2);
  const shown: (string | undefined)[] = [];
  const { rerender } = await renderHook(
    ({ event }: { event?: NostrEvent } = {}) => {
      shown.push(useRepostTarget(event).targetEvent?.id);
    },
    { initialProps: { event: first }, wrapper: createTestProviders().wrapper },
  );
  // The signature of the embedded note is checked first, so the target comes later than the first
  // drawing.
  await vi.waitFor(() => expect(shown.at(-1)).toBe(note.id));
  const firstCount = shown.length;
  // The clone is another object and the newer repost has another signer, so neither is remembered.
  // Their "e" tag names the same note.
  await rerender({ event: structuredClone(first) });
  await rerender({ event: repost(3) });
  expect(new Set(shown.slice(firstCount))).toEqual(new Set([note.id]));

  shown.length = 0;
  // A new hook with the first object must find its target at once.
  await renderHook(() => void shown.push(useRepostTarget(first).targetEvent?.id), createTestProviders());
  expect(shown[0]).toBe(note.id);
});
