import { showToast } from "../core/page/toasts.ts";
import { Signal } from "../core/signals.ts";
import { unique, wait, withTabLock, withTimeout } from "../core/utils.ts";
import type { LabelerView } from "../core/wire.ts";
import { type Api, RETRY_AFTER_MS } from "../network/api.ts";
import { KeyedQueue } from "./keyedQueue.ts";
import { explainSetAside, setRefusedEntryAside } from "./preferences/refusedEntries.ts";
import { Preferences } from "./preferences.ts";
import { writeForCertain } from "./writeForCertain.ts";

const RETRY_DELAY_MS = 1000;
/** No post shows before the labelers have answered, so a silent one can't be waited for. */
const LABELERS_PATIENCE_MS = 10_000;
const WARNING_DURATION_MS = 6000;

export interface ChangeOptions {
  /** Log a refused write, for changes that nobody else reports. */
  logFailedWrite?: boolean;
  /** Names what is set: while a newer change of the same waits, this one is pointless and writes nothing. */
  subject?: string;
}

/**
 * Owns the account's preferences: loads them once for everybody who asks, and is the one way to change them.
 */
export class PreferencesProvider {
  readonly api: Api;
  /** The value as last confirmed; null until the first load succeeds. */
  readonly $preferences = new Signal.State<Preferences | null>(null);
  _preferences: Preferences | null = null;
  _pendingFetch: Promise<void> | null = null;
  readonly #changes = new KeyedQueue();
  /** When the labelers' definitions were asked for in vain; null while they are known. */
  #labelersFailedAt: number | null = null;
  #completing: Promise<void> | null = null;
  /** Who answered only when asked again: a change that was being written then doesn't know them. */
  #lateLabelers: LabelerView[] = [];
  #announceLabelers: (dids: string[]) => void = () => {};
  readonly #firstLabelers = new Promise<string[]>((resolve) => {
    this.#announceLabelers = resolve;
  });

  constructor(api: Api) {
    this.api = api;
  }

  /** `fresh` asks the account's server again, for a change that must not undo what others wrote meanwhile. */
  async requirePreferences({ fresh = false }: { fresh?: boolean } = {}): Promise<Preferences> {
    if (!this._preferences) {
      this._pendingFetch ??= this.fetchPreferences().finally(() => {
        this._pendingFetch = null;
      });
      await this._pendingFetch;
    }
    this.#completeLabelers();
    const loaded = this._preferences;
    if (!loaded) throw new Error("Preferences are not loaded");
    if (!fresh || !loaded.persist) return loaded;
    const records = await this.api.getPreferences();
    const labelerDids = Preferences.getLabelerDidsFromPreferences(records);
    const known = loaded.getLabelerDids();
    const hasNewLabeler = labelerDids.some((did) => !known.includes(did));
    const newDefs = hasNewLabeler ? await this.#loadLabelers(labelerDids) : null;
    // Read after the wait: a labeler may have been added.
    return new Preferences(records, newDefs ?? this._preferences?.labelerDefs ?? loaded.labelerDefs);
  }

  /** Known with the account's records; requests need not wait until the labelers have defined their labels. */
  async requireLabelerDids(): Promise<string[]> {
    if (this._preferences) return this._preferences.getLabelerDids();
    const loaded = this.requirePreferences().then((preferences) => preferences.getLabelerDids());
    return Promise.race([this.#firstLabelers, loaded]);
  }

  /** One load with one retry. Callers want `requirePreferences`. */
  async fetchPreferences(): Promise<void> {
    try {
      await this.#load();
    } catch (error) {
      console.warn("Error fetching preferences, retrying:", error);
      await wait(RETRY_DELAY_MS);
      await this.#load();
    }
  }

  async #load(): Promise<void> {
    if (!this.api.isAuthenticated) {
      this.#publish(Preferences.createLoggedOutPreferences());
      return;
    }
    const records = await this.api.getPreferences();
    const labelerDids = Preferences.getLabelerDidsFromPreferences(records);
    this.#announceLabelers(labelerDids);
    const labelerDefs = await this.#loadLabelers(labelerDids);
    if (!labelerDefs) {
      showToast("Failed to fetch moderation labels - unmoderated content may be visible", {
        style: "warning",
        timeout: WARNING_DURATION_MS,
      });
    }
    this.#publish(new Preferences(records, labelerDefs ?? []));
  }

  /** Each once, however often the account names it; null when they could not be had. */
  async #loadLabelers(dids: string[]): Promise<LabelerView[] | null> {
    try {
      const labelerDefs = await withTimeout(() => this.api.getLabelers(unique(dids)), LABELERS_PATIENCE_MS);
      this.#labelersFailedAt = null;
      return labelerDefs;
    } catch (error) {
      console.warn("Could not load labeler definitions:", error);
      this.#labelersFailedAt = performance.now();
      return null;
    }
  }

  /** The definitions of the user's labelers, also when the start couldn't get them. */
  async requireLabelers(): Promise<LabelerView[]> {
    await this.requirePreferences();
    await this.#completing;
    return this._preferences?.labelerDefs ?? [];
  }

  /** Whoever needs the preferences after a while gives labelers that didn't answer another chance. */
  #completeLabelers(): void {
    if (this.#labelersFailedAt === null || performance.now() - this.#labelersFailedAt < RETRY_AFTER_MS)
      return;
    this.#labelersFailedAt = performance.now();
    this.#completing = this.#loadLabelers(this._preferences?.getLabelerDids() ?? []).then((labelerDefs) => {
      const latest = this._preferences;
      if (!labelerDefs || !latest) return;
      this.#lateLabelers = labelerDefs;
      this.#publish(latest);
    });
  }

  #publish(preferences: Preferences): void {
    const { obj, labelerDefs } = preferences;
    const known = new Set(labelerDefs.map(({ creator }) => creator.did));
    const wanted = preferences.getLabelerDids().filter((did) => !known.has(did));
    const late = this.#lateLabelers.filter(({ creator }) => wanted.includes(creator.did));
    const complete =
      late.length > 0 ? new Preferences(obj, [...labelerDefs, ...late], preferences) : preferences;
    this._preferences = complete;
    this.$preferences.set(complete);
  }

  /** Writes the whole list in place of the `stored` one. To change part of it, use `changePreferences`. */
  async updatePreferences(preferences: Preferences, stored: Preferences): Promise<void> {
    try {
      if (preferences.persist) await this.api.updatePreferences(preferences.obj);
    } catch (error) {
      const accepted = setRefusedEntryAside(preferences.obj, stored.obj, error);
      if (!accepted) throw error;
      console.warn("The server refuses a stored preference, which is set aside:", error);
      await this.updatePreferences(new Preferences(accepted, preferences.labelerDefs), stored);
      showToast(explainSetAside(accepted), { style: "warning", timeout: WARNING_DURATION_MS });
      return;
    }
    this.#publish(preferences);
  }

  /**
   * Makes one change, after all changes that were asked for before. It is made on the list as the server has
   * it now, so that nothing is lost that another tab or device wrote. A `change` that returns the very value
   * it was given writes nothing; what the server has is shown all the same, since it can be newer than this page.
   * Without an answer it is made once more, on what the server has by then.
   */
  changePreferences(
    change: (preferences: Preferences) => Preferences,
    { logFailedWrite = false, subject }: ChangeOptions = {},
  ): Promise<void> {
    const makeChange = async () => {
      const current = await this.requirePreferences({ fresh: true });
      const changed = change(current);
      if (changed === current) {
        const isNews = JSON.stringify(current.obj) !== JSON.stringify(this._preferences?.obj);
        if (isNews) this.#publish(current);
        return;
      }
      try {
        await this.updatePreferences(changed, current);
      } catch (error) {
        if (logFailedWrite) console.error("Failed to save preferences", error);
        throw error;
      }
    };
    const takeTurn = async (isOutdated: boolean) => {
      // Other tabs change the same list.
      if (!subject || !isOutdated) {
        await withTabLock("preferences", () => writeForCertain(makeChange));
      }
    };
    return this.#changes.run("preferences", takeTurn, subject);
  }
}
