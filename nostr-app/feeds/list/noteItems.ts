import type { NostrEvent } from "nostr-tools/core";
import { mergeTwoTimelines } from "../../services/client/timelines/mergeTimelines.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { sortEventsByTimestamp, sortItemsByTimestamp } from "../../services/events/eventOrder.ts";
import { isReplyNoteEvent, isRepostEvent } from "../../services/events/references.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { isEvent } from "../../services/relays/signatures/signatureVerifier.ts";
import { parseJson } from "../../services/settings/formats.ts";

/** One entry of a list. A note and its reposts share the key. */
export interface NoteListItem {
  key: string;
  event: NostrEvent;
  /** Everybody who has passed the note on within this list, the newest first. */
  reposters: string[];
}

export interface NoteRules {
  isHidden: (event: NostrEvent) => boolean;
  hideReplies: boolean;
  /** The relays order the events themselves. */
  areAlgoRelays: boolean;
  /** Tells whose notes are not wanted; none where everybody may be heard. */
  isDistrusted?: ((pubkey: string) => Promise<boolean>) | undefined;
}

/** The keys of what reposts point to: a content is read once only. */
const repostedKeys = new WeakMap<NostrEvent, { key: string | undefined }>();

function findRepostedKey(repost: NostrEvent): string | undefined {
  const content = repost.content ? parseJson(repost.content) : undefined;
  const embedded = isEvent(content) ? content : undefined;
  const named = getFirstTagValue(repost, "a") ?? getFirstTagValue(repost, "e");
  if (named) {
    // The card draws what the repost carries. That must not take the place of the note that it names.
    return !embedded || named === embedded.id || named === getEventKey(embedded) ? named : repost.id;
  }
  return !embedded || isRepostEvent(embedded) ? undefined : getEventKey(embedded);
}

/** The key of the note that a repost passes on; none when it passes on nothing that can be shown. */
function getRepostedKey(repost: NostrEvent): string | undefined {
  const known = repostedKeys.get(repost) ?? { key: findRepostedKey(repost) };
  repostedKeys.set(repost, known);
  return known.key;
}

/** Adds what the database has, unless all of that is older than what the relays have sent so far. */
export function addStoredEvents(events: NostrEvent[], storedEvents: NostrEvent[]): NostrEvent[] {
  const [newestStored] = storedEvents;
  const oldest = events.at(-1);
  if (!newestStored || (oldest && newestStored.created_at < oldest.created_at)) return events;
  return mergeTwoTimelines(events, storedEvents);
}

const NOBODY: string[] = [];

/** Walks a timeline, newest first. A note that several people have passed on stands there once, where it came up last. */
function foldReposts(events: NostrEvent[], isWanted: (event: NostrEvent) => boolean): NoteListItem[] {
  const items: NoteListItem[] = [];
  const seenKeys = new Set<string>();
  const reposters = new Map<string, Set<string>>();

  for (const event of events) {
    const ownKey = getEventKey(event);
    if (seenKeys.has(ownKey)) continue;
    seenKeys.add(ownKey);
    if (!isWanted(event)) continue;
    if (!isRepostEvent(event)) {
      items.push({ key: ownKey, event, reposters: NOBODY });
      continue;
    }
    const key = getRepostedKey(event);
    if (!key) continue;
    reposters.set(key, (reposters.get(key) ?? new Set()).add(event.pubkey));
    if (key !== ownKey && seenKeys.has(key)) continue;
    seenKeys.add(key);
    items.push({ key, event, reposters: NOBODY });
  }
  return items.map((item) => {
    const found = reposters.get(item.key);
    return found ? { ...item, reposters: [...found] } : item;
  });
}

async function findDistrusted(
  events: NostrEvent[],
  isDistrusted: (pubkey: string) => Promise<boolean>,
): Promise<Set<string>> {
  const authors = [...new Set(events.map(getEventAuthor))];
  const answers = await Promise.all(authors.map(isDistrusted));
  return new Set(authors.filter((_, index) => answers[index]));
}

/** What a list shows of its events. Only questions about people make it take time. */
export function createItems(
  events: NostrEvent[],
  rules: NoteRules,
): NoteListItem[] | Promise<NoteListItem[]> {
  const { isHidden, hideReplies, areAlgoRelays, isDistrusted } = rules;
  const isWanted = (event: NostrEvent) => !isHidden(event) && !(hideReplies && isReplyNoteEvent(event));
  const order = (items: NoteListItem[]) =>
    areAlgoRelays ? items : sortItemsByTimestamp(items, ({ event }) => event);
  if (!isDistrusted) return order(foldReposts(events, isWanted));

  return findDistrusted(events.filter(isWanted), isDistrusted).then((distrusted) => {
    const isTrusted = (event: NostrEvent) => !distrusted.has(getEventAuthor(event));
    // Who is not trusted must not take a note's place by passing it on.
    const heard = events.filter((event) => !isRepostEvent(event) || isTrusted(event));
    return order(foldReposts(heard, isWanted).filter(({ event }) => isTrusted(event)));
  });
}

/** Which of the waiting events the reader is told of. */
export function createNewItems(events: NostrEvent[], rules: NoteRules): NostrEvent[] | Promise<NostrEvent[]> {
  const { isHidden, hideReplies, areAlgoRelays, isDistrusted } = rules;
  const seenKeys = new Set<string>();
  const wanted = events.filter((event) => {
    const key = getEventKey(event);
    if (isHidden(event) || (hideReplies && isReplyNoteEvent(event)) || seenKeys.has(key)) return false;
    seenKeys.add(key);
    return true;
  });
  const order = (items: NostrEvent[]) => (areAlgoRelays ? items : sortEventsByTimestamp(items));
  if (!isDistrusted || wanted.length === 0) return order(wanted);
  return findDistrusted(wanted, isDistrusted).then((distrusted) =>
    order(wanted.filter((event) => !distrusted.has(getEventAuthor(event)))),
  );
}
