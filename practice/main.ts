import { writeFile } from "node:fs/promises";
import { startPractice } from "./index.ts";

/** Runs the practice network alone, until it is interrupted. An argument names a file for its settings. */
const startMs = Date.now();
const network = await startPractice(
  process.env.PRACTICE_FOLDER ? { folder: process.env.PRACTICE_FOLDER } : {},
);
const [settingsPath] = process.argv.slice(2);
if (settingsPath) await writeFile(settingsPath, JSON.stringify(network.settings, null, 2));
console.log(`Practice network ready after ${((Date.now() - startMs) / 1000).toFixed(1)} s`);
console.log(`Data server ${network.dataServerUrl}, app view ${network.appViewUrl}`);
for (const { handle, password } of network.accounts) console.log(`  ${handle}  ${password}`);

const stop = () => {
  network.stop().then(
    () => process.exit(0),
    (error: unknown) => {
      console.error(error);
      process.exit(1);
    },
  );
};
process.once("SIGINT", stop);
process.once("SIGTERM", stop);
