import { type PracticeNetwork, startPractice } from "../practice/index.ts";
import { announceRunning, type ServedClient, serveClient, withdrawRunning } from "./client.ts";

const port = Number(process.env.BLUESKY_PORT ?? 8080);
const folder = process.env.PRACTICE_FOLDER;

async function takePort(): Promise<ServedClient> {
  try {
    return await serveClient(port);
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "EADDRINUSE") {
      throw new Error(`Port ${port} is taken. Choose another one: BLUESKY_PORT=8090 npm start`);
    }
    throw error;
  }
}

let practiceStart: Promise<PracticeNetwork> | undefined;
let ending: Promise<void> | undefined;

/** Stops what was started, once, and ends the process. */
function end(code: number): Promise<void> {
  ending ??= (async () => {
    await withdrawRunning(`http://localhost:${port}`);
    // A network still starting can only be stopped once it stands.
    await practiceStart?.then((practice) => practice.stop()).catch(() => {});
    process.exit(code);
  })();
  return ending;
}

async function start(): Promise<void> {
  const client = await takePort();
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      if (!ending) console.log("\nStopping…");
      void end(0);
    });
  }

  console.log("Starting the practice network…");
  practiceStart = startPractice(folder ? { folder } : {});
  const practice = await practiceStart;
  if (ending) return;
  await client.connect(practice);
  const { accounts, dataServerUrl, appViewUrl } = practice;
  await announceRunning({ clientUrl: client.url, dataServerUrl, appViewUrl, accounts });

  console.log(
    `\nBluesky client   ${client.url}\n\nPeople of the practice network to sign in as, with their passwords:`,
  );
  for (const { handle, password } of accounts) console.log(`  ${handle.padEnd(28)} ${password}`);
  console.log("\nCtrl+C stops everything.");
}

start().catch((error: unknown) => {
  console.error(error instanceof Error ? error.message : error);
  void end(1);
});
