import { writeFileSync } from "node:fs";
import type { Reporter, TestCase, TestModule } from "vitest/node";

/** What `npm test` wants to know of a run of Vitest. */
export interface TestReport {
  passed: number;
  failed: number;
  /** Tests that failed at first, and how: something in them or in the client depends on luck. */
  passedLate: string[];
}

function describeLate(test: TestCase): string {
  const [error] = test.result().errors ?? [];
  const place = error?.stacks?.[0];
  // A request that fails says why only there.
  const cause = error?.cause instanceof Object && "message" in error.cause ? ` (${error.cause.message})` : "";
  const reason = (error?.message.split("\n", 1)[0] ?? "") + cause;
  return `${test.module.relativeModuleId} > ${test.fullName}\n    ${reason}${place ? ` (line ${place.line})` : ""}`;
}

export class TestReporter implements Reporter {
  readonly #path: string;

  /** The report is written to this file. */
  constructor(path: string) {
    this.#path = path;
  }

  onTestRunEnd(modules: readonly TestModule[]): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const count = (state: string) => tests.filter((test) => test.result().state === state).length;
    const report: TestReport = {
      passed: count("passed"),
      failed: count("failed"),
      passedLate: tests.filter((test) => test.diagnostic()?.flaky).map(describeLate),
    };
    writeFileSync(this.#path, JSON.stringify(report));
  }
}
