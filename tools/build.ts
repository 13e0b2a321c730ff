/*
 * Builds the chosen clients one after another and replaces what each one's dist folder held; a
 * client without a page is only mentioned.
 */
import { join, relative } from "node:path";
import { writeFolder } from "./build/site.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { getFolder, hasPage, readChosenClients } from "./clients.ts";

async function write(client: ClientDescription): Promise<void> {
  const target = join(getFolder(client), "dist");
  const name = relative(process.cwd(), target);
  if (!hasPage(client)) {
    console.log(`${name}: not written, ${client.title} has no page yet`);
    return;
  }
  const { files, problems } = await client.build({});
  await writeFolder(files, target);
  for (const problem of problems) console.error(problem);
  const bytes = [...files.values()].reduce((sum, content) => sum + content.length, 0);
  console.log(`${name}: ${files.size} files, ${Math.round(bytes / 1024)} KB`);
  // Sets the code without exiting, so the clients that follow are still built before the run
  // fails.
  if (problems.length > 0) process.exitCode = 1;
}

for (const client of readChosenClients()) await write(client);
