import { expect, onTestFinished, test } from "vitest";
import { claimPorts } from "./ports.ts";
import { type PracticeProcess, runPractice } from "./run.ts";

test("a network in a process of its own says what it is, or why it can't start, and leaves its port behind", async () => {
  const ports = await claimPorts();
  const processes: PracticeProcess[] = [];
  onTestFinished(async () => {
    await Promise.all(processes.map((each) => each.stop()));
    await ports.release();
  });
  const start = () => {
    const network = runPractice("nostr", { portBase: ports.base });
    processes.push(network);
    return network;
  };

  const first = start();
  const { accounts, urls } = await first.ready;
  expect(accounts.length).toBeGreaterThan(1);
  const services = String(urls.services);
  expect(new URL(services).port).toBe(String(ports.base));
  await expect(start().ready).rejects.toThrow(`Port ${ports.base} is taken`);

  await first.stop();
  await expect(fetch(services)).rejects.toThrow();
});
