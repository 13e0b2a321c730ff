/*
 * Orders notes by how many stored reactions, reposts and zaps point at them. It counts these in
 * one pass over the store, fetches only the notes that were counted, and then applies the filters
 * of the request.
 */
import type { Event } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import type { EventStore } from "./eventStore.ts";

const REACTIONS_REPOSTS_ZAPS = [6, 7, 9735];
/**
 * Stands in for the limit of a filter that names none.
 */
const MAX_RANKED = 60;

/** The notes that people have liked, passed on and paid for most often, these first. */
export function rankNotes(store: EventStore, filters: Filter[]): Event[] {
  const scores = new Map<string, number>();
  for (const { tags } of store.query([{ kinds: REACTIONS_REPOSTS_ZAPS }])) {
    // The last "e" tag counts, so a reaction that also names the start of a thread scores for one
    // note only.
    const id = tags.findLast(([name]) => name === "e")?.[1];
    if (id) scores.set(id, (scores.get(id) ?? 0) + 1);
  }
  const getScore = ({ id }: Event) => scores.get(id) ?? 0;
  // The smallest limit holds for the whole answer: filters with a limit of 20 and with none give
  // min(20, 60) = 20 notes.
  return store
    .query([{ kinds: [1], ids: [...scores.keys()] }])
    .filter((note) => matchFilters(filters, note))
    .sort((a, b) => getScore(b) - getScore(a))
    .slice(0, Math.min(...filters.map(({ limit }) => limit ?? MAX_RANKED)));
}
