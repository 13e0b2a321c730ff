import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { topUp } from "./topUp.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A top-up whose checks give these answers, one every two seconds; an error is a check that fails. */
function start(answers: (string | Error)[]) {
  const page = new AbortController();
  const events: string[] = [];
  let closeDialog = () => {};
  const left = [...answers];
  const ending = topUp(
    { pubkey: "a", sats: 1000, signal: page.signal, onSettled: () => events.push("balance asked") },
    {
      loadKit: async () => ({
        launchPaymentModal({ onCancelled }) {
          closeDialog = () => onCancelled?.();
          return { setPaid: () => events.push("dialog paid") };
        },
        closeModal: () => events.push("dialog closed"),
      }),
      transactions: {
        createTransaction: async () => ({ transactionId: "1", invoice: "lnbc1" }),
        async checkTransaction() {
          const answer = left.shift() ?? "pending";
          if (answer instanceof Error) throw answer;
          return answer;
        },
      },
    },
  ).then(
    (result) => events.push(result),
    (error: Error) => events.push(error.message),
  );
  return { ending, events, page, left, close: () => closeDialog() };
}
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const lost = new Error("lost");

test.each([
  { name: "paid", answers: ["pending", "settled"], events: ["dialog paid", "balance asked", "settled"] },
  { name: "expired", answers: ["expired"], events: ["dialog closed", "unpaid"] },
  {
    name: "paid after three lost answers",
    answers: [lost, "pending", lost, lost, "settled"],
    events: ["dialog paid", "balance asked", "settled"],
  },
  {
    name: "paid after it was given up",
    answers: [lost, lost, lost, lost, "settled"],
    events: ["lost", "balance asked"],
  },
])("$name", async ({ answers, events }) => {
  const run = start(answers);
  await wait(20);
  expect(run.events).toEqual(events);
});

test("who pays and closes the dialog at once gets the new balance", async () => {
  const run = start(["pending", "pending", "settled"]);
  await wait(3);
  run.close();
  await wait(1);
  expect(run.events).toEqual(["closed"]);
  await wait(10);
  expect(run.events).toEqual(["closed", "balance asked"]);
});

test("with the page everything ends", async () => {
  const run = start(["pending", "settled"]);
  await wait(3);
  run.page.abort();
  await wait(10);
  expect(run.events).toEqual(["dialog closed", "closed"]);
  expect(run.left).toEqual(["settled"]);
});
