import { type ChildProcess, fork } from "node:child_process";
import { resolve } from "node:path";
import type { PracticeReport } from "./main.ts";
import type { PracticeFacts, PracticeOptions } from "./network.ts";

const LONGEST_STOP_MS = 20_000;

function stop(child: ChildProcess): Promise<void> {
  return new Promise((done) => {
    if (child.exitCode !== null || child.signalCode !== null) return done();
    const timer = setTimeout(() => child.kill("SIGKILL"), LONGEST_STOP_MS);
    child.once("exit", () => {
      clearTimeout(timer);
      done();
    });
    if (child.connected) child.disconnect();
  });
}

export interface PracticeProcess {
  /** What the network tells of itself once it stands. */
  ready: Promise<PracticeFacts>;
  /** Also ends a network that is still starting, as soon as it can be stopped. */
  stop(): Promise<void>;
}

/** Starts the practice network of that name in a process of its own, which ends with this one at the latest. */
export function runPractice(name: string, options: PracticeOptions): PracticeProcess {
  const child = fork(resolve(import.meta.dirname, "main.ts"), [name, JSON.stringify(options)], {
    cwd: resolve(import.meta.dirname, ".."),
    execArgv: ["--import", "tsx"],
  });
  const ready = new Promise<PracticeFacts>((answer, fail) => {
    child.once("message", (report: PracticeReport) => {
      if ("facts" in report) answer(report.facts);
      else fail(new Error(report.failure));
    });
    child.once("error", fail);
    child.once("exit", () => fail(new Error(`The practice network "${name}" has ended.`)));
  });
  // Whoever stops a network that is still starting doesn't wait for it any more.
  ready.catch(() => {});
  return { ready, stop: () => stop(child) };
}
