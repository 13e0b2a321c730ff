/** Runs a step whose failure matters to nobody, whether it throws at once or later. */
export function fireAndForget(step: () => unknown): void {
  try {
    Promise.resolve(step()).catch(() => {});
  } catch {
    // As promised: ignored.
  }
}
