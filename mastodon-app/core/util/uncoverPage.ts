const sheets = new Set<() => void>();

/** Whoever is led to the page that is shown already wants to see it. */
export function uncoverPage(): void {
  for (const leave of sheets) leave();
}

/** For a sheet that goes with its page. Gives what ends it. */
export function listenUncovered(leave: () => void): () => void {
  sheets.add(leave);
  return () => void sheets.delete(leave);
}
