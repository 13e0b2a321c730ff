import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { expect, test, vi } from "vitest";
import { initSignatureVerifier, verifyEvent } from "./signatureVerifier.ts";

const signed = finalizeEvent(
  { kind: 1, content: "hello", tags: [["t", "x"]], created_at: 100 },
  generateSecretKey(),
);
const event = JSON.parse(JSON.stringify(signed));
const people = Array.from({ length: 20_000 }, (_, place) => ["p", `${place}`.padStart(64, "0")]);
const largeList = JSON.parse(
  JSON.stringify(finalizeEvent({ kind: 3, content: "", tags: people, created_at: 100 }, generateSecretKey())),
);

const CASES: [name: string, value: unknown, isGenuine: boolean][] = [
  ["a genuine event", event, true],
  ["a list of 20,000 people", largeList, true],
  ["such a list with one more", { ...largeList, tags: [...people, ["p"]] }, false],
  ["a changed copy of a checked event", { ...signed, content: "forged" }, false],
  ["another signature", { ...event, sig: "0".repeat(128) }, false],
  ["no id", { ...event, id: "" }, false],
  ["an id in capitals", { ...event, id: event.id.toUpperCase() }, false],
  ["a list in place of an id", { ...event, id: [event.id] }, false],
  ["a date that is no whole number", { ...event, created_at: 100.5 }, false],
  ["tags that are no lists", { ...event, tags: ["t"] }, false],
  ["nothing", null, false],
];

test("both verifiers tell genuine events from forged ones", async () => {
  const verify = () => CASES.map(([name, value]) => [name, verifyEvent(value)]);
  const expected = CASES.map(([name, , isGenuine]) => [name, isGenuine]);
  expect(verify()).toEqual(expected);
  const loading = initSignatureVerifier();
  expect(initSignatureVerifier()).toBe(loading);
  expect(await loading).toBe(true);
  expect(verify()).toEqual(expected);
});

test("the faster one is tried again a while after its code could not be fetched", async () => {
  vi.resetModules();
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const initNostrWasm = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue({});
  vi.doMock("nostr-wasm/gzipped", () => ({ initNostrWasm }));
  try {
    const { initSignatureVerifier: init } = await import("./signatureVerifier.ts");
    expect([await init(), await init()]).toEqual([false, false]);
    expect(initNostrWasm).toHaveBeenCalledOnce();
    vi.advanceTimersByTime(30_000);
    expect(await init()).toBe(true);
  } finally {
    vi.doUnmock("nostr-wasm/gzipped");
    vi.useRealTimers();
    vi.restoreAllMocks();
  }
});
