/*
 * Checks that a conversation stays out of the list for as long as its deletion is pending, even
 * across a reload, and returns once the deletion fails. The service is replaced by spies, and the
 * test itself decides when the deletion is rejected.
 */
import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import type { DmConversation } from "../../services/database/records.ts";
import { ADA, BO } from "../conversation/testMessages.ts";
import { dmService } from "../services.ts";
import { useConversations } from "./useConversations.ts";

afterEach(() => void vi.restoreAllMocks());

test("a conversation is gone while it is being deleted, and back when that fails", async () => {
  // The failed deletion is logged by the hook, which would clutter the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const talk: DmConversation = {
    key: `${ADA}:${BO}`,
    pubkey: BO,
    lastMessageAt: 5,
    unreadCount: 0,
    hasReplied: true,
    deleted: false,
  };
  vi.spyOn(dmService, "getConversations").mockImplementation(async () => [{ ...talk }]);
  // Takes the reject function of the pending deletion, so that the failure comes only when called
  // for.
  let fail: (error: Error) => void = () => {};
  vi.spyOn(dmService, "deleteConversation").mockImplementation(
    () => new Promise((_, reject) => (fail = reject)),
  );
  const { page, wrapper } = createTestProviders();
  const { result, act } = await renderHook(useConversations, { wrapper });
  await act(() => page.logIn({ pubkey: ADA, account: { pubkey: ADA, signerType: "nsec" } }));
  const count = () => result.current.conversations.length;
  await expect.poll(count).toBe(1);
  act(() => void result.current.deleteConversation(talk));
  await expect.poll(count).toBe(0);
  // A page of the history comes in between.
  await act(() => result.current.reload());
  // The reload has read the conversation again, so only the set of hidden keys keeps it out.
  expect(count()).toBe(0);
  fail(new Error("The disk is full"));
  await expect.poll(count).toBe(1);
});
