import { expect, test, vi } from "vitest";
import { createWebService } from "./webService.ts";

const answer = { ok: true, status: 200, statusText: "", url: "", headers: {}, body: "" };

test("a page is asked for once, and again only when its answer was none", async () => {
  const request = vi
    .fn()
    .mockRejectedValueOnce(new TypeError("Failed to fetch"))
    .mockResolvedValueOnce({ ...answer, ok: false, status: 500 })
    .mockResolvedValue({ ...answer, body: '{"title":"Lamps","image":7}' });
  const { fetchWebMetadata } = createWebService(request);
  const url = "https://library.example/lamps?a=1&b=2";

  expect(await fetchWebMetadata(url)).toEqual({});
  expect(await fetchWebMetadata(url)).toEqual({});
  expect(await fetchWebMetadata(url)).toEqual({ title: "Lamps" });
  expect(await fetchWebMetadata(url)).toEqual({ title: "Lamps" });
  expect(request).toHaveBeenCalledTimes(3);
  expect(request.mock.lastCall?.[0]).toContain(`/?url=${encodeURIComponent(url)}`);
});
