import { nanoid } from "nanoid";

/** A short id for drafts and digests; also keeps a post from being sent twice. */
export function randomId(): string {
  return nanoid(16);
}
