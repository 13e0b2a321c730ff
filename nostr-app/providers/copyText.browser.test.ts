/*
 * Runs copyText against a spied clipboard, once taking the text and once refusing it, and checks
 * its result together with the error toast.
 */
import { expect, test, vi } from "vitest";
import { copyText } from "./copyText.ts";
import { toast } from "./toast.ts";

test("somebody hears of it when the clipboard refuses a text", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValueOnce();
  const tellFailure = vi.spyOn(toast, "error");
  expect(await copyText("npub1")).toBe(true);
  expect(tellFailure).not.toHaveBeenCalled();
  // Queued after the first call, so only the second one is refused.
  write.mockRejectedValueOnce(new DOMException("Write permission denied.", "NotAllowedError"));
  expect(await copyText("npub1")).toBe(false);
  expect(tellFailure).toHaveBeenCalledOnce();
});
