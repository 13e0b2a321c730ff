/** The header names whole seconds, and the answer was on its way for a moment. */
const TOLERANCE_MS = 2000;

let offsetMs = 0;

export const toServerTime = (deviceMs: number): number => deviceMs + offsetMs;

/** The time by the server's clock, for what servers compare with theirs: that of a device can be days off. */
export function now(): number {
  return toServerTime(Date.now());
}

/** Takes the time from an answer of the client's own host, the only one whose `Date` a page may read. */
export function setClockBy({ headers }: Response): void {
  const sentMs = Date.parse(headers.get("Date") ?? "");
  if (Number.isNaN(sentMs)) return;
  const ageSeconds = Number(headers.get("Age")) || 0;
  const differenceMs = sentMs + ageSeconds * 1000 - Date.now();
  offsetMs = Math.abs(differenceMs) > TOLERANCE_MS ? differenceMs : 0;
}

/** How far the time of `now` is from the device's. */
export const getClockOffset = (): number => offsetMs;

/** Asks what time it is. The answer tells whether the time used until now, or with `usedOffsetMs`, was another one. */
export async function correctClock(usedOffsetMs = offsetMs): Promise<boolean> {
  setClockBy(await fetch("/version.json", { cache: "no-store" }));
  return Math.abs(offsetMs - usedOffsetMs) > TOLERANCE_MS;
}
