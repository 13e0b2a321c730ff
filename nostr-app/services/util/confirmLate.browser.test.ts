/*
 * Checks that the question waits for a pause in typing while a field has the focus, and comes at
 * once otherwise.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { confirmLate } from "./confirmLate.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test("who is writing when a question comes doesn't answer it with the next key", async () => {
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(true);
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = confirmLate("Replace the list?");
  // Each key starts the wait of 1000 ms anew, so 1800 ms pass without a question.
  for (const key of ["a", "{Enter}"]) {
    vi.advanceTimersByTime(900);
    await userEvent.keyboard(key);
  }
  expect(confirm).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(await answer).toBe(true);
  // Without a focused field no timer is involved, so the faked clock needs no push.
  field.blur();
  expect(await confirmLate("Replace the list?")).toBe(true);
});
