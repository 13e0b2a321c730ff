/*
 * Writes the user's changes to muted words through the data layer's mutations and keeps the
 * signals that the form and the list draw from. A submit reads the form, cleans the word and adds
 * it; removing and renewing share #change, which marks a word as busy while its write runs. When a
 * write fails, the reason ends up in $error as text instead of being thrown. An expiry is reckoned
 * from the moment of the change, not from the old expiry.
 */
import { ReactiveStore, Signal } from "../../../core/signals.ts";
import { now } from "../../../core/utils.ts";
import type { MutedWord } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { explainFailure } from "../../../network/api.ts";
import { generateTid } from "../../../network/atproto.ts";
import { confirmModal } from "../../../ui/modals/confirmModal.ts";
import { sanitizeMutedWordValue } from "./text.ts";

const DAY_MS = 86_400_000;
/**
 * The order matters: the first entry is taken out as FOREVER below, and the form preselects the
 * first pill. A null ms stands for no expiry.
 */
export const DURATIONS = [
  { value: "forever", label: "Forever", ms: null },
  { value: "24_hours", label: "24 hours", ms: DAY_MS },
  { value: "7_days", label: "7 days", ms: 7 * DAY_MS },
  { value: "30_days", label: "30 days", ms: 30 * DAY_MS },
] as const;
export const [FOREVER, ...LIMITED_DURATIONS] = DURATIONS;

/**
 * Null gives undefined, so the word has no end; the ms of "7_days" gives now plus 604,800,000 ms
 * as an ISO string.
 */
const getExpiry = (ms: number | null): string | undefined =>
  ms === null ? undefined : new Date(now() + ms).toISOString();

/** Words muted long ago or by other clients can lack an id; their value names them instead. */
export const getWordId = ({ id, value }: MutedWord): string => id || value;

/** Adds muted words, takes them away and makes them last longer. */
export class MutedWordChanges extends ReactiveStore {
  readonly #mutations: DataLayer["mutations"];
  readonly $error = new Signal.State("");
  /** The input holds more than blanks. */
  readonly $hasValue = new Signal.State(false);
  readonly $isSaving = new Signal.State(false);
  readonly $removingWordId = new Signal.State<string | null>(null);
  readonly $renewingWordId = new Signal.State<string | null>(null);
  /** The word that was to be added last, under the same id for as long as it isn't known whether it was. */
  #newWord = { value: "", id: "" };

  constructor({ mutations }: DataLayer) {
    super("settingsMutedWordsView");
    this.#mutations = mutations;
  }

  async handleSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // currentTarget is set only while the event is being dispatched, so the form is taken before
    // the first await and kept for the reset after it.
    const form = event.currentTarget;
    if (!(form instanceof HTMLFormElement)) return;
    const fields = new FormData(form);
    const value = sanitizeMutedWordValue(String(fields.get("word")));
    if (!value) {
      this.$error.set("Please enter a valid word, tag, or phrase to mute");
      return;
    }
    // The cleaned value is compared, so after a failed try at "birds" both "birds" and "#birds" go
    // out under the first try's id.
    if (value !== this.#newWord.value) this.#newWord = { value, id: generateTid() };
    const duration = DURATIONS.find((choice) => choice.value === fields.get("duration")) ?? FOREVER;
    this.$isSaving.set(true);
    this.$error.set("");
    try {
      // Tags are muted either way; "content" is added unless the form says "tag". An unchecked
      // checkbox is absent from the form data, hence the has().
      await this.#mutations.addMutedWord({
        ...this.#newWord,
        targets: fields.get("target") === "tag" ? ["tag"] : ["content", "tag"],
        actorTarget: fields.has("excludeFollowing") ? "exclude-following" : "all",
        expiresAt: getExpiry(duration.ms),
      });
      this.#newWord = { value: "", id: "" };
      form.reset();
      // reset() fires no input event, so without this line the button would stay enabled over an
      // empty field.
      this.$hasValue.set(false);
    } catch (error) {
      this.$error.set(explainFailure(error, "Failed to add muted word"));
    }
    this.$isSaving.set(false);
  }

  async handleRemove(word: MutedWord): Promise<void> {
    const isSure = await confirmModal(
      `This will delete "${word.value}" from your muted words. You can always add it back later.`,
      { title: "Are you sure?", confirmButtonText: "Remove", confirmButtonStyle: "danger" },
    );
    if (!isSure) return;
    const id = getWordId(word);
    await this.#change(
      this.$removingWordId,
      id,
      () => this.#mutations.removeMutedWord(id),
      "Failed to remove muted word",
    );
  }

  async handleRenew(word: MutedWord, ms: number | null): Promise<void> {
    const id = getWordId(word);
    const renew = () => this.#mutations.updateMutedWord(id, { expiresAt: getExpiry(ms) });
    await this.#change(this.$renewingWordId, id, renew, "Failed to renew muted word");
  }

  /**
   * Resolves even when the write fails, which lets the list call the handlers without waiting for
   * them or catching anything.
   */
  async #change($busy: Signal.State<string | null>, id: string, write: () => Promise<void>, failure: string) {
    $busy.set(id);
    try {
      await write();
    } catch (error) {
      this.$error.set(explainFailure(error, failure));
    }
    $busy.set(null);
  }
}
