/** What the write operations' tests share: real stores over an `Api` that the test answers for. */

import { Signal } from "../../core/signals.ts";
import type { PreferenceRecord } from "../../core/wire.ts";
import type { Api } from "../../network/api.ts";
import { DataStore } from "../dataStore.ts";
import { KeyedQueue } from "../keyedQueue.ts";
import { PatchStore } from "../patchStore.ts";
import { PreferencesProvider } from "../preferencesProvider.ts";
import { createSessionState } from "../sessionState.ts";
import type { DraftMediaStorage, MutationDeps } from "./deps.ts";

export interface Setup {
  /** Operations by name. One that is missing fails the write that asks for it. */
  api?: { [Name in keyof Api]?: unknown };
  /** The account's preferences as its server has them at first. */
  preferences?: PreferenceRecord[];
  draftMediaStore?: Partial<DraftMediaStorage>;
  createThread?: MutationDeps["postCreator"]["createThread"];
}

export interface MutationSetup extends MutationDeps {
  /** What the account's server holds; a test changes it as another device would. */
  server: { preferences: PreferenceRecord[] };
  /** How many changes wait for the server, whatever they are about. */
  countPatches: () => number;
  /** What `read` gave right before and right after each removal of a patch: a difference would flicker. */
  watchRemovals: (read: () => unknown) => { before: unknown; after: unknown }[];
}

export function setUpMutations({
  api = {},
  preferences = [],
  draftMediaStore = {},
  createThread = () => Promise.reject(new Error("Not expected")),
}: Setup = {}): MutationSetup {
  const server = { preferences: structuredClone(preferences) };
  const fakeApi = {
    isAuthenticated: true,
    getPreferences: async () => structuredClone(server.preferences),
    updatePreferences: async (records: PreferenceRecord[]) => {
      server.preferences = structuredClone(records);
    },
    getLabelers: async () => [],
    ...api,
  } as unknown as Api;
  const dataStore = new DataStore(createSessionState(null));
  const patchStore = new PatchStore(dataStore);
  const maps = [
    patchStore.$postPatches,
    patchStore.$profilePatches,
    patchStore.$messagePatches,
    patchStore.$convoPatches,
    patchStore.$authorFeedPatches,
  ];
  const noMedia: DraftMediaStorage = {
    $media: new Signal.State<Record<string, { url: string | null } | null>>({}),
    load: async () => {},
    save: async () => {},
    delete: async () => {},
    readBlob: async () => null,
  };
  return {
    api: fakeApi,
    dataStore,
    patchStore,
    preferencesProvider: new PreferencesProvider(fakeApi),
    draftMediaStore: { ...noMedia, ...draftMediaStore },
    postCreator: { createThread },
    identityResolver: { resolveHandle: async (handle) => `did:web:${handle}` },
    queue: new KeyedQueue(),
    unanswered: new Map(),
    server,
    countPatches: () =>
      maps.flatMap((map) => [...map.values()].flat()).length +
      patchStore.$preferencePatches.get().length +
      patchStore.$currentUserPatches.get().length,
    watchRemovals: (read) => {
      const removals: { before: unknown; after: unknown }[] = [];
      const observe = <Arguments extends unknown[]>(remove: (...args: Arguments) => void) => {
        const observed = (...args: Arguments) => {
          const before = structuredClone(read());
          remove.apply(patchStore, args);
          removals.push({ before, after: structuredClone(read()) });
        };
        Object.defineProperty(patchStore, remove.name, { value: observed, configurable: true });
      };
      observe(patchStore.removePostPatch);
      observe(patchStore.removeProfilePatch);
      observe(patchStore.removeMessagePatch);
      observe(patchStore.removeConvoPatch);
      observe(patchStore.removeAuthorFeedPatch);
      observe(patchStore.removePreferencePatch);
      observe(patchStore.removeCurrentUserPatch);
      return removals;
    },
  };
}
