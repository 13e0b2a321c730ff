/*
 * Plays a page that is left while requests are under way, and checks what becomes of them. A fetch
 * that fails with "Load failed" just before a pagehide event stands for the cut-off, and a
 * pageshow event for the return. A read and a picture's upload are then sent again, while a write
 * fails to its caller. The second test makes reading impossible and expects the request to fail in
 * the end.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Api } from "../api.ts";

test("what Safari cut off when the page was left waits for its user, who is asked for nothing twice", async () => {
  const leave = async (): Promise<Response> => {
    // The timer lets the rejection arrive first and the pagehide event after it, so the Api can't
    // yet know of the leaving when fetch fails.
    setTimeout(() => window.dispatchEvent(new Event("pagehide")));
    throw new TypeError("Load failed");
  };
  const fetch = vi.fn(async () => Response.json({ posts: [] }));
  const api = new Api({ did: "did:plc:ana", serviceEndpoint: "https://pds.example.com", fetch });
  // It has to be called right after the request, before the timer fires, or the event is missed
  // and the test hangs.
  const isLeft = () => new Promise((resolve) => window.addEventListener("pagehide", resolve, { once: true }));
  const comeBack = () => window.dispatchEvent(new Event("pageshow"));

  fetch.mockImplementationOnce(leave);
  const reading = api.request("com.example.read");
  await isLeft();
  expect(fetch).toHaveBeenCalledTimes(1);
  comeBack();
  expect((await reading).data).toEqual({ posts: [] });

  fetch.mockImplementationOnce(leave);
  const settled = vi.fn();
  const writing = api.request("com.example.write", { method: "POST", body: {} }).catch(settled);
  await isLeft();
  expect(settled).not.toHaveBeenCalled();
  comeBack();
  await writing;
  // A second time only its sender knows how to send it.
  expect([settled.mock.calls.length, fetch.mock.calls.length]).toEqual([1, 3]);

  // Which of two pictures a post has makes no difference.
  fetch.mockImplementationOnce(leave).mockResolvedValueOnce(Response.json({ blob: "sea" }));
  const uploading = api.uploadBlob(new Blob(["-"], { type: "image/png" }));
  await isLeft();
  comeBack();
  // Only the second answer holds "sea", so this shows that the upload was sent again.
  expect(await uploading).toBe("sea");
});

test("a Safari that can read nothing any more leaves nobody waiting for ever", async () => {
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  vi.useFakeTimers();
  vi.spyOn(navigator, "vendor", "get").mockReturnValue("Apple Computer, Inc.");
  vi.spyOn(Blob.prototype, "text").mockRejectedValue(new DOMException("Gone", "NotReadableError"));
  const fetch = vi.fn().mockRejectedValue(new TypeError("Load failed"));
  const api = new Api({ did: "did:plc:ana", serviceEndpoint: "https://pds.example.com", fetch });
  const settled = vi.fn();
  void api.request("com.example.read").catch(settled);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(settled).not.toHaveBeenCalled();
  // After 30 seconds the request still waits; by 70 it must have failed, once and with the error
  // of fetch.
  await vi.advanceTimersByTimeAsync(40_000);
  expect(settled).toHaveBeenCalledExactlyOnceWith(expect.any(TypeError));
});
