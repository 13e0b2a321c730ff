import { resolve } from "node:path";
import { type PracticeProcess, runPractice } from "../practice/run.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { clients, hasPage, readChosenClients } from "./clients.ts";
import { announceRunning, type RunningClient, withdrawRunning } from "./runningClients.ts";
import { type ServedClient, serveClient } from "./serveClient.ts";

const MOST_NAMED = 6;
const NAME_WIDTH = 28;

/** One number moves the ports of all practice networks. */
function choosePracticePort({ practicePort }: ClientDescription): number {
  const first = Math.min(...clients.map((client) => client.practicePort));
  const base = Number(process.env.PRACTICE_PORT_BASE ?? first);
  if (!Number.isInteger(base) || base < 1024 || base > 65_000) {
    throw new Error(`PRACTICE_PORT_BASE is no usable port number: ${process.env.PRACTICE_PORT_BASE}`);
  }
  return base + practicePort - first;
}

async function serve(client: ClientDescription): Promise<ServedClient> {
  const variable = `${client.name.toUpperCase()}_PORT`;
  const port = Number(process.env[variable] ?? client.port);
  try {
    return await serveClient(client, port, { followsChanges: true });
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "EADDRINUSE") {
      throw new Error(`Port ${port} is taken. Choose another one: ${variable}=${port + 10} npm start`);
    }
    throw error;
  }
}

function listServers(urls: RunningClient["urls"]): string[] {
  const addresses = Object.entries(urls).flatMap(([name, value]) =>
    typeof value === "string" ? [[name, value]] : Object.entries(value),
  );
  return addresses.flatMap(([name = "", url = ""]) =>
    url.includes("://") ? [`  ${name.padEnd(NAME_WIDTH)} ${url}`] : [],
  );
}

function listPeople(client: ClientDescription, { accounts }: RunningClient): string[] {
  const rows = accounts
    .slice(0, MOST_NAMED)
    .map((account) => client.describeAccount(account))
    .map(({ name, secret }) => `  ${name.padEnd(NAME_WIDTH)} ${secret}`);
  const others = accounts.length - rows.length;
  return others > 0 ? [...rows, `  and ${others} more in .practice/running/${client.name}.json`] : rows;
}

function describe(client: ClientDescription, running: RunningClient): string {
  const title = `${client.title}, the ${client.networkName} client`;
  const head = running.clientUrl
    ? [`${title}: ${running.clientUrl}`]
    : [`${title}, has no page yet. Its practice network runs:`, ...listServers(running.urls)];
  return ["", ...head, "People to sign in as, and with what:", ...listPeople(client, running)].join("\n");
}

const started: { practice: PracticeProcess; withdraw: () => Promise<void> }[] = [];
let ending: Promise<void> | undefined;

/** Stops what was started, once, and ends the process. */
function end(code: number): Promise<void> {
  ending ??= Promise.allSettled(
    started.flatMap(({ practice, withdraw }) => [practice.stop(), withdraw()]),
  ).then(() => process.exit(code));
  return ending;
}

/** People's documents name their servers with the port: a network filled at another one is no use here. */
function choosePracticeFolder(client: ClientDescription, portBase: number): string {
  const name = portBase === client.practicePort ? client.name : `${client.name}-at-${portBase}`;
  return resolve(process.env.PRACTICE_FOLDER ?? ".practice", name);
}

async function start(client: ClientDescription): Promise<void> {
  const served = hasPage(client) ? await serve(client) : undefined;
  const clientUrl = served?.url ?? "";
  const portBase = choosePracticePort(client);
  const practice = runPractice(client.name, { folder: choosePracticeFolder(client, portBase), portBase });
  started.push({ practice, withdraw: () => withdrawRunning(client.name, clientUrl) });
  const facts = await practice.ready;
  await served?.connect(facts);
  if (ending) return;
  const running = { ...facts, clientUrl };
  await announceRunning(client.name, running);
  console.log(describe(client, running));
}

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  process.on(signal, () => {
    if (!ending) console.log("\nStopping…");
    void end(0);
  });
}

const chosen = readChosenClients();
console.log(`Starting ${chosen.map(({ title }) => title).join(", ")}…`);
const starts = await Promise.allSettled(
  chosen.map((client) =>
    start(client).catch((error: unknown) => {
      // The others go on without it.
      if (!ending)
        console.error(`\n${client.title} does not start. ${error instanceof Error ? error.message : error}`);
      throw error;
    }),
  ),
);
if (starts.every(({ status }) => status === "rejected")) await end(1);
else if (!ending) console.log("\nCtrl+C stops everything.");
