import { spawn } from "node:child_process";
import { createWriteStream, mkdirSync, readFileSync, rmSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join, relative, resolve } from "node:path";
import { clients, getProjectName, hasPage } from "./clients.ts";
import type { TestReport } from "./testReporter.ts";

const folder = resolve(import.meta.dirname, "..");
const results = join(folder, "test-results");

interface Part {
  name: string;
  command: string[];
  /** How many processor cores it keeps busy. */
  cores: number;
  env?: Record<string, string>;
  /** Vitest writes its counts there; every other part counts as one. */
  report?: string;
}

interface Outcome extends TestReport {
  name: string;
  isPassed: boolean;
  output: string;
  seconds: number;
}

function vitest(project: string, cores: number, env: Record<string, string> = {}): Part {
  const report = join(results, `${project}.json`);
  return {
    name: `${project} tests`,
    command: ["vitest", "run", "--project", project, "--passWithNoTests", `--maxWorkers=${cores}`],
    cores,
    env: { ...env, TEST_REPORT: report },
    report,
  };
}

const check = (name: string, ...command: string[]): Part => ({ name, command, cores: 1 });

/** The longest ones first: they decide when all are done. */
const PARTS: Part[] = [
  ...clients.filter(hasPage).map((client) => vitest(getProjectName(client, "flow"), 4, { FLOW_FRESH: "1" })),
  ...clients.map((client) => vitest(getProjectName(client, "browser"), 3)),
  vitest("plain", 3),
  check("production build", "tsx", "tools/build.ts"),
  check("types", "tsc", "-p", "."),
  ...clients.map(({ name, title }) => check(`types of ${title}`, "tsc", "-p", `${name}-app`)),
  check("types of Mirelo's worker", "tsc", "-p", "mastodon-app/worker"),
  check("lint", "biome", "check", "--error-on-warnings", "."),
  check("imports between layers", "tsx", "tools/checkImports.ts"),
];

function readReport(path: string): TestReport {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return { passed: 0, failed: 0, passedLate: [] };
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
    // Whoever can't wait for the end reads along.
    const log = createWriteStream(join(results, `${name}.log`));
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding("utf8").on("data", (text: string) => {
        output += text;
        log.write(text);
      });
    }
    const end = (isPassed: boolean) => {
      log.end();
      const counts = report ? readReport(report) : { passed: Number(isPassed), failed: 0, passedLate: [] };
      // A part that breaks off has failed, even when no single test of it has.
      const failed = isPassed ? 0 : Math.max(counts.failed, 1);
      const seconds = (performance.now() - startedAt) / 1000;
      done({ ...counts, name, isPassed, failed, output: output.trim(), seconds });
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

/** Starts each part as soon as there are cores for it, so that no test fails for want of time. */
async function runAll(parts: Part[]): Promise<Outcome[]> {
  const waiting = [...parts];
  const running = new Set<Promise<unknown>>();
  const outcomes: Outcome[] = [];
  let freeCores = availableParallelism();
  while (waiting.length > 0 || running.size > 0) {
    // Where there are few cores, one part at a time.
    const next = waiting.findIndex(({ cores }) => cores <= freeCores || running.size === 0);
    const [part] = next === -1 ? [] : waiting.splice(next, 1);
    if (!part) {
      await Promise.race(running);
      continue;
    }
    freeCores -= part.cores;
    const end = run(part).then((outcome) => {
      console.log(describe(outcome));
      outcomes.push(outcome);
      freeCores += part.cores;
      running.delete(end);
    });
    running.add(end);
  }
  return outcomes;
}

rmSync(results, { recursive: true, force: true });
mkdirSync(results, { recursive: true });
for (const client of clients) {
  if (!hasPage(client)) console.log(`– ${client.title} has no page yet: no build and no flows`);
}
const outcomes = await runAll(PARTS);

const failures = outcomes.filter(({ isPassed }) => !isPassed);
for (const { name, output } of failures) console.log(`\n━━━ ${name} ━━━\n${output}`);
if (failures.length > 0) {
  console.log(`\nFailed: ${failures.map(({ name }) => name).join(", ")}`);
  console.log(`Screenshots of failed browser tests lie in ${relative(process.cwd(), results) || "."}`);
}
const passedLate = outcomes.flatMap((outcome) => outcome.passedLate);
if (passedLate.length > 0) console.log(`\nPassed only at a second try:\n  ${passedLate.join("\n  ")}`);
const passed = outcomes.reduce((sum, outcome) => sum + outcome.passed, 0);
const failed = outcomes.reduce((sum, outcome) => sum + outcome.failed, 0);
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failures.length > 0 ? 1 : 0;
