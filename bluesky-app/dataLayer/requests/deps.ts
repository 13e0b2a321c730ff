import type { Api } from "../../network/api.ts";
import type { Constellation } from "../../network/constellation.ts";
import type { DataStore } from "../dataStore.ts";
import type { Preferences } from "../preferences.ts";
import type { RequestTracker } from "../requestTracker.ts";
import type { createPostLoaders } from "./postLoaders.ts";

/** Lets plugins look at a feed's page before it shows. */
export interface LoaderEvents {
  emitAsync(event: string, data: unknown): Promise<unknown>;
}
export interface DraftMediaLoader {
  load(paths: string[]): Promise<void>;
}

/** What the loaders work with. */
export interface LoaderDeps {
  api: Api;
  dataStore: DataStore;
  draftMediaStore: DraftMediaLoader;
  events: LoaderEvents;
  constellation: Constellation;
  tracker: RequestTracker;
  requirePreferences(): Promise<Preferences>;
  /** The labelers whose labels the account wants to see. */
  requireLabelers(): Promise<string[]>;
}

/** For the loaders of whatever holds posts. */
export type PostLoaderDeps = LoaderDeps & ReturnType<typeof createPostLoaders>;
