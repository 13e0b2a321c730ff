import { PROCESSED_SYNC_REQUEST_TTL } from "../constants/limits.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { type Format, isObject, json, mapOf, parseJson, readAsNumber } from "./formats.ts";
import type { StoredValues } from "./storedValues.ts";

type HandledAt = Record<string, number>;

/** Ids with the milliseconds at which they were handled. Earlier versions wrote lists, some without times. */
function readHandledRequests(value: unknown, now: number): HandledAt {
  if (!Array.isArray(value)) return mapOf(readAsNumber)(value) ?? {};
  const entries = value.flatMap((entry): [string, number][] => {
    if (typeof entry === "string") return [[entry, now]];
    if (!isObject(entry) || typeof entry.id !== "string") return [];
    return [[entry.id, readAsNumber(entry.processedAt) ?? now]];
  });
  return Object.fromEntries(entries);
}

const getRelayKey = (pubkey: string, relayUrl: string) => `${pubkey}:${relayUrl}`;

function withoutAccount(pubkey: string) {
  return (times: Record<string, number>) =>
    Object.fromEntries(Object.entries(times).filter(([key]) => !key.startsWith(pubkey)));
}

/** How far private messages are read and synchronised on this device. */
export function createDmState({ share, shareMap }: StoredValues, getNow: () => number) {
  const readTimes = shareMap(StorageKey.LAST_READ_DM_TIME_MAP, json(mapOf(mapOf(readAsNumber))));
  const syncTimes = shareMap(StorageKey.DM_LAST_SYNCED_AT_MAP, json(mapOf(readAsNumber)));
  const cursors = shareMap(StorageKey.DM_BACKWARD_CURSOR_MAP, json(mapOf(readAsNumber)));
  const requestFormat: Format<HandledAt> = {
    read: (text) => readHandledRequests(parseJson(text), getNow()),
    write: JSON.stringify,
  };
  const requests = share(StorageKey.PROCESSED_SYNC_REQUEST_IDS, requestFormat, (): HandledAt => ({}));

  const isRecent = ([, handledAt]: [string, number]) => getNow() - handledAt < PROCESSED_SYNC_REQUEST_TTL;
  const withoutOld = (handled: HandledAt): HandledAt =>
    Object.fromEntries(Object.entries(handled).filter(isRecent));

  if (Object.keys(requests.get()).length > 0) requests.change(withoutOld);

  return {
    /** Seconds, of the newest message that the account has read from that person. */
    getLastReadDmTime: (accountPubkey: string, peerPubkey: string) =>
      readTimes.getEntry(accountPubkey)?.[peerPubkey] ?? 0,
    setLastReadDmTime: (accountPubkey: string, peerPubkey: string, time: number) =>
      readTimes.change((times) => ({
        ...times,
        [accountPubkey]: { ...times[accountPubkey], [peerPubkey]: time },
      })),

    /** Seconds at which the last complete synchronisation with that relay began; 0 when there was none. */
    getDmLastSyncedAt: (pubkey: string, relayUrl: string) =>
      syncTimes.getEntry(getRelayKey(pubkey, relayUrl)) ?? 0,
    setDmLastSyncedAt: (pubkey: string, relayUrl: string, time: number) =>
      syncTimes.setEntry(getRelayKey(pubkey, relayUrl), time),
    /** Seconds down to which older messages are fetched; 0 once all are, nothing before the first page. */
    getDmBackwardCursor: (pubkey: string, relayUrl: string) =>
      cursors.getEntry(getRelayKey(pubkey, relayUrl)),
    setDmBackwardCursor: (pubkey: string, relayUrl: string, cursor: number) =>
      cursors.setEntry(getRelayKey(pubkey, relayUrl), cursor),
    /** The whole history is fetched anew at the next start. */
    clearDmSyncState: (pubkey: string) => {
      syncTimes.change(withoutAccount(pubkey));
      cursors.change(withoutAccount(pubkey));
    },

    getProcessedSyncRequestIds: () => Object.keys(requests.get()),
    hasProcessedSyncRequestId: (id: string) => Object.hasOwn(requests.get(), id),
    addProcessedSyncRequestId: (id: string) => {
      if (!Object.hasOwn(requests.get(), id)) requests.change((handled) => ({ [id]: getNow(), ...handled }));
    },
    pruneProcessedSyncRequestIds: () => requests.change(withoutOld),
    persistProcessedSyncRequestIds: () => requests.set(requests.get()),
  };
}
