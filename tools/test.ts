import { mkdirSync, rmSync } from "node:fs";
import { relative } from "node:path";
import { findChromium } from "./chromium.ts";
import { hasPage, readChosenClients } from "./clients.ts";
import { listParts, resultsFolder } from "./test/parts.ts";
import { type Outcome, runParts } from "./test/runParts.ts";

function describe({ name, isPassed, passed, failed, seconds }: Outcome): string {
  const counts = failed > 0 ? `${passed} passed, ${failed} failed` : `${passed} passed`;
  return `${isPassed ? "✓" : "✗"} ${name.padEnd(28)} ${counts.padEnd(24)} ${seconds.toFixed(0)} s`;
}

const stop = new AbortController();
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  process.on(signal, () => {
    if (!stop.signal.aborted) console.log("\nStopping…");
    stop.abort();
  });
}

const chosen = readChosenClients();
rmSync(resultsFolder, { recursive: true, force: true });
mkdirSync(resultsFolder, { recursive: true });
for (const client of chosen) {
  if (!hasPage(client)) console.log(`– ${client.title} has no page yet: no build and no flows`);
}
// Here once, not in each part.
process.env.CHROMIUM_PATH = await findChromium();
const outcomes = await runParts(listParts(chosen), {
  signal: stop.signal,
  onEnd: (outcome) => console.log(describe(outcome)),
});
if (stop.signal.aborted) process.exit(130);

const failures = outcomes.filter(({ isPassed }) => !isPassed);
for (const { name, output } of failures) console.log(`\n━━━ ${name} ━━━\n${output}`);
if (failures.length > 0) {
  console.log(`\nFailed: ${failures.map(({ name }) => name).join(", ")}`);
  console.log(`Screenshots of failed browser tests lie in ${relative(process.cwd(), resultsFolder) || "."}`);
}
const passedLate = outcomes.flatMap((outcome) => outcome.passedLate);
if (passedLate.length > 0) console.log(`\nPassed only at a second try:\n  ${passedLate.join("\n  ")}`);
const passed = outcomes.reduce((sum, outcome) => sum + outcome.passed, 0);
const failed = outcomes.reduce((sum, outcome) => sum + outcome.failed, 0);
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failures.length > 0 ? 1 : 0;
