import { createWriteStream, readFileSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join, resolve } from "node:path";
import { type Part, resultsFolder } from "./parts.ts";
import { endGroup, spawnGroup } from "./processGroup.ts";
import type { TestReport } from "./testReporter.ts";

const folder = resolve(import.meta.dirname, "../..");

export interface Outcome extends TestReport {
  name: string;
  isPassed: boolean;
  output: string;
  seconds: number;
}

function readReport(path: string): TestReport {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return { passed: 0, failed: 0, passedLate: [] };
  }
}

function run({ name, command, env, report }: Part, signal: AbortSignal): Promise<Outcome> {
  const [program = "", ...args] = command;
  const startedAt = performance.now();
  return new Promise((done) => {
    const child = spawnGroup(join(folder, "node_modules/.bin", program), args, {
      cwd: folder,
      env: { ...process.env, ...env },
      stdio: ["ignore", "pipe", "pipe"],
    });
    let stopped: Promise<void> | undefined;
    const stop = () => {
      stopped = endGroup(child);
    };
    signal.addEventListener("abort", stop);
    let output = "";
    // Whoever can't wait for the end reads along.
    const log = createWriteStream(join(resultsFolder, `${name}.log`));
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding("utf8").on("data", (text: string) => {
        output += text;
        log.write(text);
      });
    }
    const end = async (isPassed: boolean) => {
      signal.removeEventListener("abort", stop);
      await stopped;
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

interface RunOptions {
  /** Ends the parts that run, with all that they have started; no other begins. */
  signal: AbortSignal;
  onEnd(outcome: Outcome): void;
}

/** Starts each part as soon as there are cores for it, so that no test fails for want of time. */
export async function runParts(parts: Part[], { signal, onEnd }: RunOptions): Promise<Outcome[]> {
  const waiting = [...parts];
  const ends = new Set<Promise<unknown>>();
  const outcomes: Outcome[] = [];
  let freeCores = availableParallelism();
  while ((waiting.length > 0 && !signal.aborted) || ends.size > 0) {
    // Where there are few cores, one part at a time.
    const next = waiting.findIndex(({ cores }) => cores <= freeCores || ends.size === 0);
    const [part] = next === -1 || signal.aborted ? [] : waiting.splice(next, 1);
    if (!part) {
      await Promise.race(ends);
      continue;
    }
    freeCores -= part.cores;
    const end = run(part, signal).then((outcome) => {
      freeCores += part.cores;
      ends.delete(end);
      if (signal.aborted) return;
      outcomes.push(outcome);
      onEnd(outcome);
    });
    ends.add(end);
  }
  return outcomes;
}
