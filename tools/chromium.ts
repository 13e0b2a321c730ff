import { accessSync, constants, statfsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { unpackChromium } from "./packagedChromium.ts";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "chrome"];

const ENOUGH_MEMORY_BYTES = 1024 ** 3;

function hasSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync("/dev/shm");
    return bavail * bsize > ENOUGH_MEMORY_BYTES;
  } catch {
    return false;
  }
}

/** How Playwright starts the browser for tests. */
export const LAUNCH_OPTIONS = {
  // Without a screen a browser now and then finds no mouse on its machine. Pages that want a touch screen still get one.
  args: [
    "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4",
  ],
  // Some machines have hardly any memory for processes to share, and then files on the disk take its place.
  ignoreDefaultArgs: hasSharedMemory() ? ["--disable-dev-shm-usage"] : [],
};

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function chromiumOnPath(): string | undefined {
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    for (const name of NAMES) {
      const path = join(folder, name);
      if (isExecutable(path)) return path;
    }
  }
  return undefined;
}

/**
 * The browser that tests drive: the setting, else the one that comes with the packages, which is the same on every machine.
 * Where there is none for this kind of machine, one on the PATH.
 */
export async function findChromium(): Promise<string> {
  const chosen = process.env.CHROMIUM_PATH;
  if (chosen) {
    if (!isExecutable(chosen)) throw new Error(`CHROMIUM_PATH names no program that can be run: ${chosen}`);
    return chosen;
  }
  if (process.platform === "linux" && process.arch === "x64") return unpackChromium();
  const installed = chromiumOnPath();
  if (installed) return installed;
  throw new Error("No Chromium found. Install Chromium or Chrome, or name its program in CHROMIUM_PATH.");
}
