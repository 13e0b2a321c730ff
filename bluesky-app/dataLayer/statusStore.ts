import { ComputedMap, ReactiveStore, SignalMap } from "../core/signals.ts";

export interface RequestStatus {
  loading: boolean;
  /** The last failure; it stays until a later run of the same request succeeds. */
  error: unknown;
}

/** Whether each request is running and how it last failed, by request id. */
export class StatusStore extends ReactiveStore {
  readonly $loading: SignalMap<string, boolean>;
  readonly $errors: SignalMap<string, unknown>;
  readonly $statuses: ComputedMap<string, RequestStatus>;
  readonly #failureCounts = new Map<string, number>();

  constructor() {
    super("statusStore");
    this.$loading = new SignalMap();
    this.$errors = new SignalMap();
    this.$statuses = new ComputedMap((id) => ({ loading: this.getLoading(id), error: this.getError(id) }));
  }

  /**
   * For an effect that draws what these requests bring: as long as it runs, they are asked for again after a failure
   * in passing.
   */
  follow(...ids: string[]): void {
    for (const id of ids) this.$statuses.get(id);
  }

  setLoading(id: string, loading: boolean): void {
    this.$loading.set(id, loading);
  }
  setError(id: string, error: unknown): void {
    this.$errors.set(id, error);
    if (error) this.#failureCounts.set(id, this.countFailures(id) + 1);
  }
  getLoading(id: string): boolean {
    return this.$loading.get(id) ?? false;
  }
  getError(id: string): unknown {
    return this.$errors.get(id) ?? null;
  }
  /** Unlike the last failure it also tells of one that a success followed before anything was drawn. */
  countFailures(id: string): number {
    return this.#failureCounts.get(id) ?? 0;
  }
}
