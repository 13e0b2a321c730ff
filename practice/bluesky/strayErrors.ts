/**
 * Errors that the reference servers leave to nobody: a browser went away in the middle of a forwarded answer, a server
 * closed a line between two requests, or the database ended while a connection to it lay idle. In a process of their own
 * they would end it.
 */
const STRAY_CODES = new Set(["ERR_STREAM_PREMATURE_CLOSE", "57P01", "ECONNRESET", "UND_ERR_SOCKET"]);

function handle(error: Error & { code?: string }): void {
  if (error.code && STRAY_CODES.has(error.code)) return;
  // Whoever else listens decides; without anybody it ends the process, as ever.
  if (process.listenerCount("uncaughtException") > 1) return;
  console.error(error);
  process.exit(1);
}

export function ignoreStrayErrors(): void {
  process.off("uncaughtException", handle);
  process.on("uncaughtException", handle);
}
