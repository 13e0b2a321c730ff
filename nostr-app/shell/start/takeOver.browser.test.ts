import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Cover } from "../../services/lastScreen/showLastScreen.ts";
import { announceFirstNotes, expectFirstNotes } from "../../services/util/firstNotes.ts";
import { takeOver } from "./takeOver.ts";

beforeEach(() => {
  vi.useFakeTimers();
  history.replaceState(null, "", "/");
});
afterEach(() => {
  vi.useRealTimers();
});

test("the last screen's notes stay until the first new ones are there, or something is pressed", async () => {
  for (const isPressed of [false, true]) {
    const host = document.createElement("div");
    document.body.append(host);
    const cover: Cover = { host, shadow: host.attachShadow({ mode: "open" }), pressed: undefined };
    globalThis.lastScreen = cover;
    expectFirstNotes();
    const done = takeOver();
    await vi.advanceTimersByTimeAsync(5000);
    expect(host.isConnected).toBe(true);
    if (isPressed) cover.pressed = document.body;
    else announceFirstNotes();
    await vi.advanceTimersByTimeAsync(50);
    await done;
    expect(host.isConnected).toBe(false);
  }
});
