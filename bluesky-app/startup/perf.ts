/** A named stopwatch for the console: `timer.start("feed")`, then `timer.end("feed")`. */
export class Timer {
  static readonly instances = new Map<string, Timer>();

  readonly label: string;
  startTime: number | undefined;
  endTime: number | undefined;

  constructor(label: string) {
    this.label = label;
  }

  static start(label: string): void {
    let timer = Timer.instances.get(label);
    if (!timer) {
      timer = new Timer(label);
      Timer.instances.set(label, timer);
    }
    timer.start();
  }

  static end(label: string): void {
    const timer = Timer.instances.get(label);
    if (!timer) throw new Error(`Timer not found: ${label}`);
    timer.end();
    timer.log();
  }

  start(): void {
    this.startTime = performance.now();
    this.endTime = undefined;
  }

  /** Gives the duration in milliseconds. */
  end(): number {
    this.endTime = performance.now();
    return this.#durationMs();
  }

  log(message?: string): void {
    console.info(`${this.label} ${this.#durationMs()}ms${message === undefined ? "" : ` ${message}`}`);
  }

  #durationMs(): number {
    const end = this.endTime ?? performance.now();
    return end - (this.startTime ?? end);
  }
}

declare global {
  var timer: typeof Timer;
}

globalThis.timer = Timer;
