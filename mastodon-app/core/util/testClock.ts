import { vi } from "vitest";

const realTimeout = globalThis.setTimeout;
const STEPS = 20;
const LAST_STEPS = 5;

/**
 * Lets time pass on the fake clock, in steps between which the page reads the answers that have come, also to what it asked at
 * the very end.
 */
export async function passTime(milliseconds: number): Promise<void> {
  for (let step = 0; step < STEPS + LAST_STEPS; step++) {
    await vi.advanceTimersByTimeAsync(step < STEPS ? milliseconds / STEPS : 0);
    await new Promise((resolve) => realTimeout(resolve, 1));
  }
}
