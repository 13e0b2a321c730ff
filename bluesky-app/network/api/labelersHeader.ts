/** The network's own labeler may also take content out of the answer. */
export function formatLabelers(labelers: readonly string[], networkLabelerDid: string): string {
  return labelers.map((did) => (did === networkLabelerDid ? `${did};redact` : did)).join(", ");
}
