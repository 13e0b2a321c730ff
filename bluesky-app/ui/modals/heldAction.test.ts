/*
 * Checks that a HeldAction answers false before it has run anything, and afterwards remembers how
 * its work ended, without rejecting.
 */
import { expect, it } from "vitest";
import { HeldAction } from "./heldAction.ts";

it.each([
  [async () => {}, true],
  [() => Promise.reject(new Error("refused")), false],
])("an action that ends while its modal is still closing counts all the same", async (work, isDone) => {
  const action = new HeldAction();
  expect(await action.awaitEnd()).toBe(false);
  await action.run(work);
  expect(await action.awaitEnd()).toBe(isDone);
});
