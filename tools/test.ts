import { spawn } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join, relative, resolve } from "node:path";

const folder = resolve(import.meta.dirname, "..");
const results = join(folder, "test-results");

interface Part {
  name: string;
  command: string[];
  env?: Record<string, string>;
  /** Vitest writes its counts there; every other part counts as one. */
  report?: string;
}

interface Outcome {
  name: string;
  isPassed: boolean;
  passed: number;
  failed: number;
  output: string;
  seconds: number;
}

function vitest(project: string): Part {
  const report = join(results, `${project}.json`);
  return {
    name: `${project} tests`,
    command: [
      "vitest",
      "run",
      "--project",
      project,
      "--passWithNoTests",
      "--reporter=dot",
      "--reporter=json",
      `--outputFile.json=${report}`,
    ],
    report,
  };
}

const PARTS: Part[] = [
  { name: "types", command: ["tsc", "-p", "."] },
  { name: "types of the Bluesky client", command: ["tsc", "-p", "bluesky-app"] },
  { name: "lint", command: ["biome", "check", "--diagnostic-level=error", "."] },
  { name: "imports between layers", command: ["tsx", "tools/checkImports.ts"] },
  { name: "production build", command: ["tsx", "tools/build.ts"] },
  vitest("plain"),
  vitest("browser"),
  { ...vitest("flow"), env: { FLOW_FRESH: "1" } },
];

function countTests(report: string): { passed: number; failed: number } {
  try {
    const counts: { numPassedTests: number; numFailedTests: number } = JSON.parse(
      readFileSync(report, "utf8"),
    );
    return { passed: counts.numPassedTests, failed: counts.numFailedTests };
  } catch {
    return { passed: 0, failed: 0 };
  }
}

function run({ name, command, env, report }: Part): Promise<Outcome> {
  const [program = "", ...args] = command;
  const startedAt = performance.now();
  return new Promise((done) => {
    const child = spawn(join(folder, "node_modules/.bin", program), args, {
      cwd: folder,
      env: { ...process.env, ...env },
      stdio: ["ignore", "pipe", "pipe"],
      shell: process.platform === "win32",
    });
    let output = "";
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding("utf8").on("data", (text: string) => {
        output += text;
      });
    }
    const end = (isPassed: boolean) => {
      const counts = report ? countTests(report) : { passed: Number(isPassed), failed: 0 };
      // A part that breaks off has failed, even when no single test of it has.
      const failed = isPassed ? 0 : Math.max(counts.failed, 1);
      const seconds = (performance.now() - startedAt) / 1000;
      done({ name, isPassed, passed: counts.passed, failed, output: output.trim(), seconds });
    };
    child.on("error", (error) => {
      output += error.message;
      end(false);
    });
    child.on("close", (code) => end(code === 0));
  });
}

function describe({ name, isPassed, passed, failed, seconds }: Outcome): string {
  const counts = failed > 0 ? `${passed} passed, ${failed} failed` : `${passed} passed`;
  return `${isPassed ? "✓" : "✗"} ${name.padEnd(28)} ${counts.padEnd(24)} ${seconds.toFixed(0)} s`;
}

rmSync(results, { recursive: true, force: true });
mkdirSync(results, { recursive: true });

const outcomes = await Promise.all(
  PARTS.map(async (part) => {
    const outcome = await run(part);
    console.log(describe(outcome));
    return outcome;
  }),
);

const failures = outcomes.filter(({ isPassed }) => !isPassed);
for (const { name, output } of failures) console.log(`\n━━━ ${name} ━━━\n${output}`);
if (failures.length > 0) {
  console.log(`\nFailed: ${failures.map(({ name }) => name).join(", ")}`);
  console.log(`Screenshots of failed browser tests lie in ${relative(process.cwd(), results) || "."}`);
}
const passed = outcomes.reduce((sum, outcome) => sum + outcome.passed, 0);
const failed = outcomes.reduce((sum, outcome) => sum + outcome.failed, 0);
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failures.length > 0 ? 1 : 0;
