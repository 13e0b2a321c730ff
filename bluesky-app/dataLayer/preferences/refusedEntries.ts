import type { PreferenceRecord } from "../../core/wire.ts";
import { ApiError } from "../../network/api.ts";
import {
  CONTENT_LABEL_PREF_TYPE,
  findPreferences,
  LABELERS_PREF_TYPE,
  MUTED_WORDS_PREF_TYPE,
  REFUSED_ENTRY_PREF_TYPE,
  SAVED_FEEDS_PREF_TYPE,
} from "./records.ts";

/** Such as 'Invalid DID (got "") at $.preferences[1].labelers[0].did', or "Input/preferences/1/labelers/0/did must be …" */
const REFUSED_PLACE = /\bat \$\.preferences([\w.[\]]+)$|^(?:Error: )?Input\/preferences([\w/]+)/;

/** A server that refuses more than what went wrong once is itself wrong, and would cost the user their settings. */
const MOST_SET_ASIDE = 3;

/** What the user misses from now on. */
const ENTRY_NAMES = new Map<string, string>([
  [MUTED_WORDS_PREF_TYPE, "one of your muted words"],
  [LABELERS_PREF_TYPE, "one of your moderation services"],
  [CONTENT_LABEL_PREF_TYPE, "one of your content filters"],
  [SAVED_FEEDS_PREF_TYPE, "one of your saved feeds"],
]);

const countSetAside = (records: readonly PreferenceRecord[]) =>
  findPreferences(records, REFUSED_ENTRY_PREF_TYPE).length;

interface Entry {
  record: PreferenceRecord;
  /** The list that holds the entry, and where; null when the whole record is meant. */
  place: { list: unknown[]; name: string; index: number } | null;
}

function findRefused(records: readonly PreferenceRecord[], error: unknown): Entry | null {
  if (!(error instanceof ApiError) || error.status !== 400) return null;
  const [, path, olderPath] = REFUSED_PLACE.exec(error.data?.message ?? "") ?? [];
  const [position, name = "", index] = (path ?? olderPath)?.match(/\w+/g) ?? [];
  const record = records[Number(position)];
  if (!record) return null;
  const list: unknown = Reflect.get(record, name);
  const isInList = Array.isArray(list) && Number(index) < list.length;
  return { record, place: isInList ? { list, name, index: Number(index) } : null };
}

/**
 * Servers refuse the whole list for one entry that an older server or another client has left there. Gives the list
 * with that entry kept as mere text, which every server takes; null when the refusal is about something new, or
 * about too much.
 */
export function setRefusedEntryAside(
  records: readonly PreferenceRecord[],
  stored: readonly PreferenceRecord[],
  error: unknown,
): PreferenceRecord[] | null {
  if (countSetAside(records) - countSetAside(stored) >= MOST_SET_ASIDE) return null;
  const copies = structuredClone([...records]);
  const refused = findRefused(copies, error);
  if (!refused) return null;
  const { record, place } = refused;
  const json = JSON.stringify(place ? place.list[place.index] : record);
  const wasStored = stored.some((known) => {
    if (known.$type !== record.$type) return false;
    const entries: unknown = place ? Reflect.get(known, place.name) : [known];
    return Array.isArray(entries) && entries.some((entry) => JSON.stringify(entry) === json);
  });
  if (!wasStored) return null;
  if (place) place.list.splice(place.index, 1);
  else copies.splice(copies.indexOf(record), 1);
  const source = place ? `${record.$type}/${place.name}` : record.$type;
  return [...copies, { $type: REFUSED_ENTRY_PREF_TYPE, source, json }];
}

/** Tells what was set aside last. */
export function explainSetAside(records: readonly PreferenceRecord[]): string {
  const [type = ""] = findPreferences(records, REFUSED_ENTRY_PREF_TYPE).at(-1)?.source.split("/") ?? [];
  const name = ENTRY_NAMES.get(type) ?? "one of your stored settings";
  return `Your account's server no longer accepts ${name}, so it no longer applies.`;
}
