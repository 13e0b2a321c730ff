import { ApiError } from "../api.ts";
import { untrack } from "../signals.ts";
import { StatusStore } from "./statusStore.ts";

/** Runs loads and keeps their status by request id. */
export class RequestTracker {
  readonly statusStore = new StatusStore();

  /** Gives nothing when the server refuses; other failures are also passed on. */
  async run<Result>(id: string, load: () => Promise<Result>): Promise<Result | undefined> {
    this.statusStore.setLoading(id, true);
    try {
      // An effect may call this: what the loader reads is not the effect's business.
      const result = await untrack(load);
      this.statusStore.setError(id, null);
      return result;
    } catch (error) {
      this.statusStore.setError(id, error);
      if (error instanceof ApiError) return undefined;
      throw error;
    } finally {
      this.statusStore.setLoading(id, false);
    }
  }
}
