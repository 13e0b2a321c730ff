import type { PracticeFacts, PracticeOptions, StartPractice } from "./network.ts";

/*
 * One practice network in a process of its own: `run.ts` starts it, with the network's name and its options, and hears
 * how it went. The network ends with the connection to whoever started it, however that one ends.
 */
export type PracticeReport = { facts: PracticeFacts } | { failure: string };

const [name = "", options = "{}"] = process.argv.slice(2);
const { portBase, folder }: PracticeOptions = JSON.parse(options);
// Ctrl+C reaches every process of a terminal; only the first one decides what stops when.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => {});

const report = (message: PracticeReport) =>
  new Promise<void>((sent) => process.send?.(message, () => sent()));

async function start(): Promise<void> {
  const { startPractice }: { startPractice: StartPractice } = await import(`./${name}/index.ts`);
  const { stop, ...facts } = await startPractice({ portBase, ...(folder && { folder }) });
  const end = () => stop().finally(() => process.exit());
  if (!process.connected) return end();
  process.once("disconnect", end);
  return report({ facts });
}

start().catch(async (error: unknown) => {
  await report({ failure: error instanceof Error ? error.message : String(error) });
  process.exit(1);
});
