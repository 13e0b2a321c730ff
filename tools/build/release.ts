import { execFileSync } from "node:child_process";
import { readFile } from "node:fs/promises";
import { join } from "node:path";

/** The short identifier of the commit that a build is made of. */
export function readCommit(folder: string): string {
  try {
    return execFileSync("git", ["rev-parse", "--short=8", "HEAD"], {
      cwd: folder,
      encoding: "utf8",
      stdio: ["ignore", "pipe", "ignore"],
    }).trim();
  } catch {
    return "00000000";
  }
}

/** The version that a client's `package.json` names. */
export async function readVersion(folder: string): Promise<string> {
  const manifest: { version: string } = JSON.parse(await readFile(join(folder, "package.json"), "utf8"));
  return manifest.version;
}
