/*
 * Pins down the emitter's delivery rules: order, duplicates, changes during an emission, waiting
 * and failure, and that the event target hands the same event object to its listeners.
 */
import { expect, test } from "vitest";
import { EventEmitter, EventTarget } from "./eventEmitter.ts";

test("listeners are called in order, as often as they were added, and not when added meanwhile", () => {
  const emitter = new EventEmitter<{ change: number; other: undefined }>();
  const log: string[] = [];
  const twice = (value: number) => void log.push(`twice ${value}`);
  emitter.on("change", twice);
  emitter.on("change", () => emitter.on("change", () => log.push("late")));
  emitter.on("change", twice);
  emitter.emit("change", 1);
  expect(log).toEqual(["twice 1", "twice 1"]);
  // Removes one registration only, so the second "twice" still answers, now after the listener
  // that adds "late".
  emitter.off("change", twice);
  emitter.off("other", () => {});
  emitter.emit("change", 2);
  expect(log.slice(2)).toEqual(["twice 2", "late"]);
  // The empty name clears the listeners of all events.
  emitter.removeAllListeners("");
  emitter.emit("change", 3);
  expect(log).toHaveLength(4);
});

test("a waiting emission ends when all have ended, and fails with the first failure", async () => {
  const emitter = new EventEmitter();
  await emitter.emitAsync("nobody listens");
  let finish = () => {};
  const log: string[] = [];
  emitter.on("save", async () => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    log.push("slow");
  });
  emitter.on("save", () => log.push("fast"));
  const done = emitter.emitAsync("save").then(() => log.push("done"));
  // The listeners have already started when emitAsync returns, so finish is by now the real
  // resolver; were they started later, this call would do nothing and the wait would never end.
  finish();
  await done;
  expect(log).toEqual(["fast", "slow", "done"]);
  emitter.on("save", () => Promise.reject(new Error("full")));
  await expect(emitter.emitAsync("save")).rejects.toThrow("full");
});

test("the dispatcher sees what a listener did to the event", () => {
  const target = new EventTarget();
  const cancel = (event: Event) => event.preventDefault();
  target.addEventListener("nav", cancel);
  const event = new Event("nav", { cancelable: true });
  target.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
});
