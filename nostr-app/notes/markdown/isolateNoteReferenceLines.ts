/** A note that has a line of its own becomes a block of its own. */
export const isolateNoteReferenceLines = (text: string): string =>
  text.replace(/^[ \t]*nostr:(?:note1|nevent1|naddr1)[a-z0-9]+[ \t]*$/gim, "\n$&\n");
