/** Browsers delay new sockets once more than about twelve are connecting. */
const MAX_DIALS = 10;
/** A relay that takes longer loses its place: dead relays must not hold up the living. */
const PLACE_TIMEOUT_MS = 2000;

/** Lets ten relays be dialled at a time; the others wait in line. */
export class DialQueue {
  #dials = 0;
  readonly #waiting = new Set<() => void>();

  /** Gives what hands the place on to the next one. Fails when `signal` ends the waiting. */
  async takePlace(signal: AbortSignal): Promise<() => void> {
    signal.throwIfAborted();
    if (this.#dials < MAX_DIALS) this.#dials += 1;
    else await this.#inheritPlace(signal);
    let isMine = true;
    const leave = () => {
      if (!isMine) return;
      isMine = false;
      clearTimeout(timer);
      const [inherit] = this.#waiting;
      if (inherit) inherit();
      else this.#dials -= 1;
    };
    const timer = setTimeout(leave, PLACE_TIMEOUT_MS);
    return leave;
  }

  #inheritPlace(signal: AbortSignal): Promise<void> {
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
      this.#waiting.add(inherit);
      signal.addEventListener("abort", giveUp);
    });
  }
}
