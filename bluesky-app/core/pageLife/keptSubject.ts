const MAX_LENGTH = 20_000;
/** What names it, its own words, and what covers them or the author's face: of a label that it is there. */
const MEMBERS = [
  ...["$type", "id", "uri", "cid", "indexedAt", "record", "value", "text"],
  ...["author", "sender", "creator", "did", "handle", "displayName", "avatar", "name"],
  ...["viewer", "muted", "blurLabel"],
];
/** Measured once: it stays the same while somebody writes. */
const areLong = new WeakMap<object, boolean>();

/**
 * What somebody answers or quotes, as it is kept with what they write. Some posts carry whole books, which would be written
 * down anew with each letter, until the device has no room left: of these only their own words are kept.
 */
export function toKeptSubject<Subject extends object | null>(subject: Subject): Subject {
  if (!subject) return subject;
  const isLong = areLong.get(subject) ?? JSON.stringify(subject).length > MAX_LENGTH;
  areLong.set(subject, isLong);
  return isLong ? JSON.parse(JSON.stringify(subject, MEMBERS)) : subject;
}
