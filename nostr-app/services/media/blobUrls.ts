/** The SHA-256 by which media servers name a file: the last run of 64 hex digits in the path. */
export function findBlobHash({ pathname }: URL): string | undefined {
  return pathname.match(/[0-9a-f]{64}/gi)?.at(-1);
}

/** Such as ".jpg", or "". */
export function findExtension({ pathname }: URL): string {
  return pathname.match(/\.\w+$/)?.[0] ?? "";
}
