import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { SignatureChecks } from "./signatureChecks.ts";

const secretKey = generateSecretKey();

function createEvents(count: number) {
  return Array.from({ length: count }, (_, created_at) => {
    const event = finalizeEvent({ kind: 1, content: "hello", tags: [], created_at }, secretKey);
    return JSON.parse(JSON.stringify(event));
  });
}

test.each([
  ["in workers", {}],
  ["on the page when workers are refused", { startWorker: () => new Worker("/no-such-worker.js") }],
])("forged events are told from genuine ones %s", async (_case, options) => {
  const checks = new SignatureChecks(options);
  const events = createEvents(200).map((event, index) =>
    index % 3 ? event : { ...event, content: "forged" },
  );
  const checked = await Promise.all(events.map((event) => checks.check(event)));
  expect(checked.map((event) => event?.created_at)).toEqual(
    events.map(({ created_at }, index) => (index % 3 ? created_at : undefined)),
  );
});

test("a forged event with a known id does not spoil the genuine one, nor pass for it", async () => {
  const checks = new SignatureChecks();
  const [event] = createEvents(1);
  const forged = { ...event, content: "forged" };
  const copies = [forged, event, structuredClone(event), structuredClone(forged)];
  const checked = await Promise.all(copies.map((copy) => checks.check(copy)));
  expect(checked.map((copy) => copy?.content)).toEqual([undefined, "hello", "hello", undefined]);
  expect(await checks.check(structuredClone(event))).toBe(await checks.check(event));
});
