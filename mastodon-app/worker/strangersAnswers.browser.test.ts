import { expect, it, vi } from "vitest";
import { asksOwnServer, limitStrangers } from "./strangersAnswers.ts";

const event = new Event("fetch") as ExtendableEvent;

it("leaves to the page what is asked of a stranger's server", () => {
  const isTaken = asksOwnServer(/context$/);
  const ask = (address: string, headers?: HeadersInit) =>
    isTaken({ event, request: new Request(address, { headers }), url: new URL(address), sameOrigin: false });
  const own = { Authorization: "Bearer token" };
  expect([
    ask("https://a.example/context", own),
    ask("https://a.example/context"),
    ask("https://a.example/", own),
  ]).toEqual([true, false, false]);
});

it("hands on a whole answer, and stops one that has no end", async () => {
  const take = async (response: Response) =>
    limitStrangers.fetchDidSucceed?.({ event, request: new Request("https://a.example/"), response });
  expect(await (await take(new Response("Tea")))?.text()).toBe("Tea");
  // Nor does it take a refusal for something to keep.
  const refusal = await take(new Response("Not signed", { status: 401 }));
  expect([refusal?.status, await refusal?.text()]).toEqual([401, "Not signed"]);
  expect((await take(new Response(null, { status: 204 })))?.status).toBe(204);
  const cancel = vi.fn();
  const endless = new ReadableStream({ pull: (body) => body.enqueue(new Uint8Array(100_000)), cancel });
  await expect(take(new Response(endless))).rejects.toThrow(RangeError);
  expect(cancel).toHaveBeenCalledOnce();
});
