import { afterEach, expect, test, vi } from "vitest";
import { fetchCode } from "./fetchCode.ts";

afterEach(() => void vi.restoreAllMocks());

test("without a network code is asked for only where it lies on the device", async () => {
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const load = vi.fn(async () => "code");
  const ask = vi.spyOn(window, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  await expect(fetchCode(load)).rejects.toThrow("Try again later or check your connection");
  expect(load).not.toHaveBeenCalled();
  ask.mockResolvedValue(new Response());
  expect(await fetchCode(load)).toBe("code");
});
