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

/** Its workers take everything for genuine. The page itself would find out what is forged. */
async function createCredulousChecks(): Promise<SignatureChecks> {
  const startWorker = () => {
    const worker = new EventTarget();
    const postMessage = (texts: string[]) => {
      const answer = new MessageEvent("message", { data: texts.map(() => true) });
      queueMicrotask(() => worker.dispatchEvent(answer));
    };
    return Object.assign(worker, { postMessage }) as Partial<Worker> as Worker;
  };
  const checks = new SignatureChecks({ startWorker });
  checks.prepare();
  await Promise.resolve();
  return checks;
}

function createPaidReceipt() {
  const [event] = createEvents(1);
  const request = { ...event, id: "f".repeat(64), kind: 9734, content: "forged" };
  const receipt = { ...event, kind: 9735, tags: [["description", JSON.stringify(request)]] };
  return { request, receipt };
}

test("the page takes the workers' word for who has sent the money of a stored receipt", async () => {
  const checks = await createCredulousChecks();
  const { request, receipt } = createPaidReceipt();
  await checks.checkRequests([receipt]);
  expect(checks.checkAtOnce(request)).toBe(true);
});

test("a receipt that several relays send comes from none of them before it is known who has sent the money", async () => {
  const checks = await createCredulousChecks();
  const { request, receipt } = createPaidReceipt();
  const isSenderKnown: boolean[] = [];
  const receive = async () => {
    await checks.check(structuredClone(receipt));
    isSenderKnown.push(checks.checkAtOnce(request));
  };
  const receiving = [receive()];
  // The others come while the first one is being checked.
  for (let turn = 0; turn < 20; turn++) {
    await Promise.resolve();
    receiving.push(receive());
  }
  await Promise.all(receiving);
  expect(new Set(isSenderKnown)).toEqual(new Set([true]));
});
