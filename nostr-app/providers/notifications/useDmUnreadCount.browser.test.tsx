import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import type { DmConversation } from "../../services/database/records.ts";
import { createTestProviders } from "../testProviders.tsx";
import { provideConversations, useDmUnreadCount } from "./useDmUnreadCount.ts";

const conversation = (pubkey: string, unreadCount: number, hasReplied: boolean): DmConversation => ({
  key: pubkey,
  pubkey,
  lastMessageAt: 0,
  unreadCount,
  hasReplied,
  deleted: false,
});

test("strangers count once answered, and only the newest look counts", async () => {
  const answers = new Map<string, (conversations: DmConversation[]) => void>();
  const listeners = new Set<() => void>();
  provideConversations({
    getConversations: (pubkey) => new Promise((resolve) => answers.set(`${pubkey}${answers.size}`, resolve)),
    onDataChanged: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  });
  const trust = {
    getMinTrustScore: () => 60,
    meetsMinTrustScore: async (pubkey: string) => pubkey === "known",
  };
  const { wrapper, page } = createTestProviders(trust);
  const { result } = await renderHook(() => useDmUnreadCount(), { wrapper });
  expect(result.current).toEqual({ hasUnread: false, unreadCount: 0 });

  page.logIn({ pubkey: "a" });
  await vi.waitFor(() => expect(answers.size).toBe(1));
  for (const listener of listeners) listener();
  const now = [
    conversation("known", 1, false),
    conversation("stranger", 2, false),
    conversation("other", 4, true),
  ];
  answers.get("a1")?.(now);
  await vi.waitFor(() => expect(result.current.unreadCount).toBe(5));
  answers.get("a0")?.([conversation("known", 9, false)]);

  page.logIn({ pubkey: "b" });
  await vi.waitFor(() => expect(result.current.unreadCount).toBe(0));
  answers.get("b2")?.([conversation("known", 1, false)]);
  await vi.waitFor(() => expect(result.current).toEqual({ hasUnread: true, unreadCount: 1 }));
});
