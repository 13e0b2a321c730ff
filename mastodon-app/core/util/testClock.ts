import { vi } from "vitest";

const realTimeout = globalThis.setTimeout;
const STEPS = 20;

/** Lets time pass on the fake clock, in steps between which the page reads the answers that have come. */
export async function passTime(milliseconds: number): Promise<void> {
  for (let step = 0; step < STEPS; step++) {
    await vi.advanceTimersByTimeAsync(milliseconds / STEPS);
    await new Promise((resolve) => realTimeout(resolve, 1));
  }
}
