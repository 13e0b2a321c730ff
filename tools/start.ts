import { startPractice } from "../practice/index.ts";
import { announceRunning, type ServedClient, serveClient, withdrawRunning } from "./client.ts";

const port = Number(process.env.BLUESKY_PORT ?? 8080);
const folder = process.env.PRACTICE_FOLDER;

// The database's package answers signals by ending the process, before the rest has stopped.
process.removeAllListeners("SIGINT");
process.removeAllListeners("SIGTERM");

/** Ends the process by way of what its packages want done at the end, such as stopping the database. */
function endProcess(code: number): void {
  process.exitCode = code;
  process.emit("beforeExit", code);
}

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

async function start(): Promise<void> {
  const client = await takePort();
  console.log("Starting the practice network…");
  const practiceStart = startPractice(folder ? { folder } : {});

  let isStopping = false;
  const stop = async () => {
    if (isStopping) return;
    isStopping = true;
    console.log("\nStopping…");
    client.server.close();
    client.server.closeAllConnections();
    await withdrawRunning();
    // A network still starting can only be stopped once it stands.
    await practiceStart.then((practice) => practice.stop()).catch(() => {});
    endProcess(0);
  };
  process.on("SIGINT", stop);
  process.on("SIGTERM", stop);
  process.on("SIGHUP", stop);

  const practice = await practiceStart;
  if (isStopping) return;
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
  endProcess(1);
});
