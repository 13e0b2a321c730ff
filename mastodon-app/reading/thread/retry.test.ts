import { expect, it, vi } from "vitest";
import { retry } from "./retry.ts";

it("doesn't ask again for an answer that had no end", async () => {
  vi.stubGlobal("navigator", { onLine: true });
  const work = vi.fn().mockRejectedValue(new RangeError("The answer is too long"));
  await expect(retry(work, 3, () => true)).rejects.toThrow(RangeError);
  expect(work).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});
