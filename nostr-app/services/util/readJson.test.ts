import { expect, test, vi } from "vitest";
import { readJson } from "./readJson.ts";

test("an answer is read whole, also where its parts end within a letter", async () => {
  const bytes = new TextEncoder().encode('{"name":"灯台"}');
  const body = new ReadableStream({
    start(controller) {
      for (const byte of bytes) controller.enqueue(Uint8Array.of(byte));
      controller.close();
    },
  });
  expect(await readJson(new Response(body))).toEqual({ name: "灯台" });
  await expect(readJson(new Response(null))).rejects.toThrow(SyntaxError);
});

test("nobody waits for the end of an answer that has none", async () => {
  const cancel = vi.fn();
  const part = new Uint8Array(1_000_000).fill(0x20);
  const body = new ReadableStream({ pull: (controller) => controller.enqueue(part), cancel });
  await expect(readJson(new Response(body))).rejects.toThrow("too long");
  expect(cancel).toHaveBeenCalledOnce();
});
