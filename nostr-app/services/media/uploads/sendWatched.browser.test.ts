import { expect, inject, test, vi } from "vitest";
import { sendWatched } from "./sendWatched.ts";

const server = `http://localhost:${inject("relayPort")}`;
const request = { method: "POST", headers: {}, body: new File(["{}"], "a.json") } as const;

test("an answer comes whole, and tells on the way how much is sent", async () => {
  const onProgress = vi.fn();
  const response = await sendWatched(`${server}/_relay/watched/stored`, request, { onProgress });
  expect([response.status, await response.json()]).toEqual([200, []]);
  expect(onProgress).toHaveBeenLastCalledWith(100);
});

test("it ends at once when nobody wants it any more, and says when nobody answers", async () => {
  const controller = new AbortController();
  const watcher = { onProgress: () => {}, signal: controller.signal };
  const sending = sendWatched(`${server}/_relay/watched/stored`, request, watcher);
  controller.abort();
  await expect(sending).rejects.toThrow("Upload aborted");
  await expect(sendWatched(`${server}/_relay/watched/stored`, request, watcher)).rejects.toThrow(
    "Upload aborted",
  );
  await expect(sendWatched("http://localhost:1/", request, { onProgress: () => {} })).rejects.toThrow(
    "Network error",
  );
});
