import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";

const LONGEST_END_MS = 20_000;
const isWindows = process.platform === "win32";

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(isWindows ? pid : -pid, name);
  } catch {
    return false;
  }
}

/** Starts a program that `endGroup` can end with everything that it starts in turn. */
export function spawnGroup(program: string, args: string[], options: SpawnOptions): ChildProcess {
  return spawn(program, args, { ...options, detached: !isWindows, shell: isWindows });
}

/** Resolves when nothing of the group runs any more; what doesn't end by itself in good time is made to. */
export async function endGroup({ pid }: ChildProcess): Promise<void> {
  if (pid === undefined) return;
  const endsAt = performance.now() + LONGEST_END_MS;
  signal(pid, "SIGTERM");
  while (signal(pid, 0) && performance.now() < endsAt) await sleep(50);
  signal(pid, "SIGKILL");
}
