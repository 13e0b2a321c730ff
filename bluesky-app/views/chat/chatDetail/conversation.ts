import { CHAT_MESSAGES_PAGE_SIZE } from "../../../core/config.ts";
import { getGroupConvoDetails, MISSING_HANDLE } from "../../../core/dataHelpers.ts";
import { Signal, untrack } from "../../../core/signals.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { type ConvoProfile, getOtherMembers } from "../../../ui/messages/people.ts";

/** Profiles are put together anew with every message; the list of messages need not follow when they are the same. */
const haveSameContent = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** What is known of the conversation on the screen, followed by whoever reads it in an effect; and the loading of it. */
export class Conversation {
  readonly id: string;
  readonly #dataLayer: DataLayer;
  readonly $profiles: Signal.Computed<readonly ConvoProfile[]>;

  constructor(id: string, dataLayer: DataLayer) {
    this.id = id;
    this.#dataLayer = dataLayer;
    this.$profiles = new Signal.Computed(() => dataLayer.derived.$convoProfiles.get(id), {
      equals: haveSameContent,
    });
  }

  get convo() {
    return this.#dataLayer.derived.$convos.get(this.id);
  }
  get messagePage() {
    return this.#dataLayer.derived.$hydratedConvoMessages.get(this.id);
  }
  get currentUserDid(): string | null {
    return this.#dataLayer.derived.$currentUserDid.get();
  }
  get error(): unknown {
    return this.#getStatus("loadConvo").error ?? this.#getStatus("loadConvoMessages").error;
  }
  get isLocked(): boolean {
    const group = this.convo && getGroupConvoDetails(this.convo);
    return Boolean(group) && group?.lockStatus !== "unlocked";
  }
  /** Nobody is left at the other end. */
  get isDeserted(): boolean {
    const { convo, currentUserDid } = this;
    if (!convo || !currentUserDid || getGroupConvoDetails(convo)) return false;
    return getOtherMembers(convo, currentUserDid).every(({ handle }) => handle === MISSING_HANDLE);
  }
  /** Whether messages and reactions are taken. */
  get isOpen(): boolean {
    const { convo } = this;
    return convo !== null && convo.status !== "disabled" && !this.isLocked && !this.isDeserted;
  }

  #getStatus(name: string) {
    return this.#dataLayer.requests.statusStore.$statuses.get(`${name}-${this.id}`);
  }

  async loadPageData(): Promise<void> {
    // What is stored may not know of messages that have come since.
    if (untrack(() => this.convo)) this.refresh();
    await this.#dataLayer.declarative.ensureConvo(this.id);
    await this.loadMessages({ reload: true });
  }

  refresh(): void {
    this.#dataLayer.requests
      .loadConvo(this.id)
      .catch((error: unknown) => console.warn("Error updating the conversation:", error));
  }

  loadMessages({ reload = false } = {}): Promise<unknown> {
    return this.#dataLayer.requests.loadConvoMessages(this.id, { reload, limit: CHAT_MESSAGES_PAGE_SIZE });
  }

  /** Tells whether the page has come; a refusal is only recorded. */
  async loadOlderMessages(): Promise<boolean> {
    try {
      await this.loadMessages();
      return !untrack(() => this.#getStatus("loadConvoMessages").error);
    } catch (error) {
      console.error("Error loading older messages:", error);
      return false;
    }
  }
}
