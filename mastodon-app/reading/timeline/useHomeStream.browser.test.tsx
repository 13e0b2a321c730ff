/*
 * Runs useHomeStream against fake sockets and a fake clock, and checks that an edited status
 * reaches the status store. The test saves a post first, then sends one edit over each of two
 * connections in turn, so the second edit can only arrive if the hook has subscribed again.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { clientApi } from "../../core/api/clients.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { TestSocket } from "../../core/notifications/testSocket.ts";
import { getStatus, saveStatus } from "../../core/state/statuses.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { passTime } from "../../core/util/testClock.ts";
import { useHomeStream } from "./useHomeStream.ts";

function Home() {
  useHomeStream();
  return null;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("WebSocket", TestSocket);
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { lastAccessedAt: Date.now() })]);
});
afterEach(() => {
  clearPage();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("edits reach the posts on screen again after the line has broken, until the page is left", async () => {
  saveStatus(createStatus("20"), "a.example");
  draw(<Home />);
  await clientApi().client.startStreaming("wss://stream.example");
  for (const content of ["High tide", "Slack water"]) {
    await passTime(2000);
    const socket = TestSocket.opened.at(-1);
    socket?.accept();
    await passTime(10);
    const edited = { id: "20", content, account: { id: "b" }, edited_at: new Date().toISOString() };
    socket?.say("status.update", edited, "user");
    await passTime(10);
    expect(getStatus("20", "a.example")?.content).toBe(content);
    socket?.close();
    // As long as the hook's own pause before it asks again, so the next round finds a new socket
    // as the last of the opened ones.
    await passTime(20_000);
  }
  await passTime(2000);
  const { length } = TestSocket.opened;
  clearPage();
  TestSocket.opened.at(-1)?.close();
  await passTime(60_000);
  // Three whole pauses have gone by: a timer that outlived the page would have opened another
  // socket.
  expect(TestSocket.opened).toHaveLength(length);
});
