import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/**
 * Fills a folder that stands under its name only once all is there. So nobody meets half of it: neither who comes at the
 * same time nor who comes after a process that was ended in the middle.
 */
export async function createWholeFolder(
  folder: string,
  fill: (unfinished: string) => Promise<void>,
): Promise<void> {
  if (existsSync(folder)) return;
  const unfinished = `${folder}-${randomUUID()}`;
  await mkdir(unfinished, { recursive: true });
  try {
    await fill(unfinished);
    await rename(unfinished, folder);
    // Nobody needs what others have begun: whoever is still at it finds the folder there.
    for (const name of await readdir(dirname(folder))) {
      if (name.startsWith(`${basename(folder)}-`)) {
        await rm(join(dirname(folder), name), { recursive: true, force: true });
      }
    }
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true });
    // Somebody else was faster.
    if (!existsSync(folder)) throw error;
  }
}
