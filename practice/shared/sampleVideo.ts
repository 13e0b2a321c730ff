import { readFile } from "node:fs/promises";
import { join } from "node:path";

/** A climber misses a hold and swings: four seconds, in fragments, so that it streams as it stands. */
export function readSampleVideo(): Promise<Buffer> {
  return readFile(join(import.meta.dirname, "climb.mp4"));
}
