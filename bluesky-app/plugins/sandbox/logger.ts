/**
 * Prefixes each message and hands it to the console method named after its level, if that level
 * ranks at least as high as the minimum. With "warn" (20), info (10) is dropped and error (30)
 * printed; "silent" (40) outranks all three.
 */
const LEVELS = { info: 10, warn: 20, error: 30, silent: 40 } as const;
export type LogLevel = keyof typeof LEVELS;

/** Console lines of one area; those below the minimum are left out. */
export class Logger {
  readonly #prefix: string;
  readonly #minimum: LogLevel;

  constructor(prefix: string, minimum: LogLevel) {
    this.#prefix = prefix;
    this.#minimum = minimum;
  }

  #write(level: Exclude<LogLevel, "silent">, message: string, details: unknown[]): void {
    if (LEVELS[level] >= LEVELS[this.#minimum]) console[level](`${this.#prefix} ${message}`, ...details);
  }

  info(message: string, ...details: unknown[]): void {
    this.#write("info", message, details);
  }
  warn(message: string, ...details: unknown[]): void {
    this.#write("warn", message, details);
  }
  error(message: string, ...details: unknown[]): void {
    this.#write("error", message, details);
  }
}
