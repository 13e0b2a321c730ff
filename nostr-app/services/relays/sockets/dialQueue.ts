/** Browsers delay new sockets once more than about twelve are connecting. */
const MAX_DIALS = 10;
/** A relay that takes longer loses its place: dead relays must not hold up the living. */
const PLACE_TIMEOUT_MS = 2000;

/**
 * Lets ten relays be dialled at a time; the others wait in line. What is read and what is published take turns: an answer can
 * go to hundreds of relays that never answer.
 */
export class DialQueue {
  #dials = 0;
  /** What gives each its place, and whether it is for reading by now. */
  readonly #waiting = new Map<() => void, () => boolean>();
  #isReadNext = false;

  /** Gives what hands the place on to the next one. Fails when `signal` ends the waiting. */
  async takePlace(signal: AbortSignal, isRead: () => boolean): Promise<() => void> {
    signal.throwIfAborted();
    if (this.#dials < MAX_DIALS) this.#dials += 1;
    else await this.#inheritPlace(signal, isRead);
    let isMine = true;
    const leave = () => {
      if (!isMine) return;
      isMine = false;
      clearTimeout(timer);
      this.#isReadNext = !this.#isReadNext;
      const line = [...this.#waiting];
      const [inherit] = line.find(([, isForReading]) => isForReading() === this.#isReadNext) ?? line[0] ?? [];
      if (inherit) inherit();
      else this.#dials -= 1;
    };
    const timer = setTimeout(leave, PLACE_TIMEOUT_MS);
    return leave;
  }

  #inheritPlace(signal: AbortSignal, isRead: () => boolean): Promise<void> {
    return new Promise((resolve, reject) => {
      const leaveLine = () => {
        this.#waiting.delete(inherit);
        signal.removeEventListener("abort", giveUp);
      };
      const inherit = () => {
        leaveLine();
        resolve();
      };
      const giveUp = () => {
        leaveLine();
        reject(signal.reason);
      };
      this.#waiting.set(inherit, isRead);
      signal.addEventListener("abort", giveUp);
    });
  }
}
