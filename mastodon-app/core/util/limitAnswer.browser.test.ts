import { expect, it } from "vitest";
import { limitAnswer } from "./limitAnswer.ts";

it("says why an answer has failed: it is too long, or has taken too long", async () => {
  const read = async (answer: Response) => (await limitAnswer(answer, 3)).text();
  expect(await read(new Response("Tea"))).toBe("Tea");
  await expect(read(new Response("Teas"))).rejects.toThrow(RangeError);
  const late = new ReadableStream({
    start: (stream) => stream.error(new DOMException("Late", "TimeoutError")),
  });
  await expect(read(new Response(late))).rejects.toThrow("Late");
});
