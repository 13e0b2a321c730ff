import type { mastodon } from "masto";

/** A post with what a test cares about; the author has the id "a" unless given. */
export function createStatus(id: string, more: Partial<mastodon.v1.Status> = {}): mastodon.v1.Status {
  return { id, content: `<p>${id}</p>`, account: { id: "a" }, reblog: null, ...more } as mastodon.v1.Status;
}

/** A thread in which "a" answers somebody else and then himself: "1" to the given length. */
export function createThread(length: number): mastodon.v1.Status[] {
  return Array.from({ length }, (_, index) =>
    createStatus(String(index + 1), {
      inReplyToId: String(index),
      inReplyToAccountId: index === 0 ? "somebody" : "a",
    }),
  );
}
