import { html, render, type TemplateResult } from "lit-html";
import { TYPEAHEAD_SERVICE_URL } from "../../../core/config.ts";
import { getDisplayName, hasValidHandle } from "../../../core/dataHelpers.ts";
import { classnames, includesTyped } from "../../../core/utils.ts";
import type { ProfileViewBasic } from "../../../core/wire.ts";
import type { Api } from "../../../network/api.ts";
import { Connection } from "../../../ui/drawing/connection.ts";
import { avatarTemplate } from "../../../ui/people/avatar.ts";
import { rangeForCharRange } from "./editableText.ts";

export interface PendingMention {
  query: string;
  /** The offset of the at sign. */
  start: number;
  /** The offset of the caret when the mention was found. */
  end: number;
}

const MAX_SUGGESTIONS = 8;
const REQUEST_TIMEOUT_MS = 10_000;
const MIN_HEIGHT_PX = 112;
const MARGIN_PX = 8;
/** What stands before the at sign of an e-mail address, or of a link to somebody's page elsewhere. */
const ADDRESS_START = /[\w/]$/;

/** The name that is being typed at the caret. Japanese keyboards write a wide sign and a wide space. */
export function detectPendingMention(text: string, cursor: number): PendingMention | null {
  const query = /[@＠]([^@＠ \u3000\n]+)$/.exec(text.slice(0, cursor))?.[1];
  return query ? { query, start: cursor - query.length - 1, end: cursor } : null;
}

const isNamed = (actor: ProfileViewBasic, query: string) =>
  includesTyped(`${actor.handle} ${getDisplayName(actor)}`, query);

const hasHandle = ({ handle }: ProfileViewBasic, query: string) =>
  handle.toLowerCase() === query.toLowerCase();

/** The whole handle stands there, and the sentence goes on behind it: "@ana.com?" Servers overlook such marks. */
function isWritten({ handle }: ProfileViewBasic, query: string): boolean {
  const rest = query.toLowerCase().startsWith(handle.toLowerCase()) ? query.slice(handle.length) : "";
  return /^\.*[^a-z0-9.-]|^\.+$/i.test(rest);
}

/** The account's own server, for when the public service doesn't answer. */
export type OwnServer = Pick<Api, "searchProfilesTypeahead">;

async function fetchMentionSuggestions(
  query: string,
  ownServer: OwnServer | null,
): Promise<ProfileViewBasic[]> {
  const parameters = new URLSearchParams({ q: query, limit: String(MAX_SUGGESTIONS) });
  try {
    const response = await fetch(
      `${TYPEAHEAD_SERVICE_URL}/xrpc/app.bsky.actor.searchActorsTypeahead?${parameters}`,
      { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) },
    );
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const { actors }: { actors?: ProfileViewBasic[] } = await response.json();
    return actors ?? [];
  } catch (error) {
    console.error("Error fetching mention suggestions:", error);
    const answer = ownServer?.searchProfilesTypeahead(query, { limit: MAX_SUGGESTIONS });
    return (await answer?.catch(() => null))?.actors ?? [];
  }
}

let listCount = 0;

/** The accounts offered while somebody types a mention, in a list beside the caret's line. */
export class MentionTypeahead {
  mentionSuggestions: ProfileViewBasic[] = [];
  selectedSuggestionIndex: number | null = null;
  #pending: PendingMention | null = null;
  /** Whom the arrow keys have led to. */
  #highlightedDid: string | null = null;
  /** Whether Enter takes the best match; an address is more likely to be meant as it stands. */
  #isNameExpected = true;
  #host: HTMLElement | null = null;
  #frame: number | null = null;
  readonly #connection = new Connection();
  readonly #listId = `mention-suggestions-${++listCount}`;
  readonly #editable: HTMLElement;
  readonly #getDirection: () => "up" | "down";
  readonly #getOwnServer: () => OwnServer | null;
  readonly #onSelect: (actor: ProfileViewBasic, mention: PendingMention) => void;

  constructor(
    editable: HTMLElement,
    {
      getDirection,
      getOwnServer,
      onSelect,
    }: {
      getDirection: () => "up" | "down";
      getOwnServer: () => OwnServer | null;
      onSelect: (actor: ProfileViewBasic, mention: PendingMention) => void;
    },
  ) {
    this.#editable = editable;
    this.#getDirection = getDirection;
    this.#getOwnServer = getOwnServer;
    this.#onSelect = onSelect;
  }

  async updateMentionSuggestions(text: string, cursor: number): Promise<void> {
    const pending = detectPendingMention(text, cursor);
    if (!pending) {
      this.reset();
      return;
    }
    // Until the answer comes, a key must not choose somebody who fitted only the letters before.
    const fitting = this.mentionSuggestions.filter((actor) => isNamed(actor, pending.query));
    if (fitting.length === 0 && this.mentionSuggestions.length > 0) this.reset();
    this.#pending = pending;
    this.#isNameExpected = !ADDRESS_START.test(text.slice(0, pending.start));
    if (fitting.length > 0) this.#offer(fitting, pending.query);
    // A text names people by their handles.
    const suggestions = (await fetchMentionSuggestions(pending.query, this.#getOwnServer())).filter(
      hasValidHandle,
    );
    if (this.#pending?.query === pending.query) this.#offer(suggestions, pending.query);
  }

  #offer(suggestions: ProfileViewBasic[], query: string): void {
    const index = suggestions.findIndex(({ did }) => did === this.#highlightedDid);
    const isExpected = this.#isNameExpected && !suggestions.some((actor) => isWritten(actor, query));
    // Who is typed in full is meant, and not somebody better known whose name goes on.
    const whole = suggestions.findIndex((actor) => hasHandle(actor, query));
    const best = isExpected && suggestions.length > 0 ? Math.max(whole, 0) : null;
    this.selectedSuggestionIndex = index === -1 ? best : index;
    this.mentionSuggestions = suggestions;
    if (this.#host) this.#updateTypeahead();
    else this.#openTypeahead();
  }

  /** Forgets the mention; a late answer then finds nobody who asked. */
  reset(): void {
    this.#pending = null;
    this.#highlightedDid = null;
    this.mentionSuggestions = [];
    this.selectedSuggestionIndex = null;
    this.#closeTypeahead();
  }

  /** Whether the list used the key. */
  handleKeydown({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
    // With these, Enter sends what is written or begins a line, and Tab leads back.
    if (!this.#host || ctrlKey || metaKey || shiftKey) return false;
    if (key === "Escape") {
      this.reset();
      return true;
    }
    if (this.mentionSuggestions.length === 0) return false;
    const selected = this.selectedSuggestionIndex;
    switch (key) {
      case "ArrowDown":
        this.#highlight(Math.min((selected ?? -1) + 1, this.mentionSuggestions.length - 1));
        return true;
      case "ArrowUp":
        this.#highlight(Math.max((selected ?? 0) - 1, 0));
        return true;
      case "Enter":
      case "Tab":
        if (selected === null) return false;
        if (key === "Enter" && this.#isComplete(selected)) {
          this.reset();
          return false;
        }
        this.#select(this.mentionSuggestions[selected]);
        return true;
      default:
        return false;
    }
  }

  /** Enter has nothing to add to what stands there: it sends, or ends the line. */
  #isComplete(index: number): boolean {
    const actor = this.mentionSuggestions[index];
    return !this.#highlightedDid && actor !== undefined && hasHandle(actor, this.#pending?.query ?? "");
  }

  #highlight(index: number): void {
    this.selectedSuggestionIndex = index;
    this.#highlightedDid = this.mentionSuggestions[index]?.did ?? null;
    this.#updateTypeahead();
    this.#host?.querySelector(".selected")?.scrollIntoView({ block: "nearest" });
  }

  #select(actor: ProfileViewBasic | undefined): void {
    const mention = this.#pending;
    if (!actor || !mention) return;
    this.reset();
    this.#onSelect(actor, mention);
  }

  #openTypeahead(): void {
    const host = document.createElement("div");
    host.className = "mention-typeahead-host";
    host.popover = "manual";
    this.#host = host;
    // In the dialog's own layer, since everything else on the page is inert beside it.
    (this.#editable.closest("dialog") ?? document.body).append(host);
    host.showPopover?.();
    // Keeps the focus in the field, and a sheet around it in its place while the list is scrolled.
    this.#connection.listen(host, "mousedown", (event) => event.preventDefault());
    this.#connection.listen(host, "touchstart", (event) => event.stopPropagation(), { passive: true });
    const reposition = () => this.#schedulePositioning();
    this.#connection.listen(window, "resize", reposition);
    this.#connection.listen(document, "scroll", reposition, { capture: true, passive: true });
    if (visualViewport) this.#connection.listen(visualViewport, "resize", reposition);
    this.#editable.setAttribute("aria-controls", this.#listId);
    this.#updateTypeahead();
  }

  #updateTypeahead(): void {
    if (!this.#host) return;
    render(this.#mentionSuggestionsTemplate(), this.#host);
    const selected = this.selectedSuggestionIndex;
    if (selected === null) this.#editable.removeAttribute("aria-activedescendant");
    else this.#editable.setAttribute("aria-activedescendant", `${this.#listId}-${selected}`);
    this.#schedulePositioning();
  }

  #closeTypeahead(): void {
    if (!this.#host) return;
    this.#connection.end();
    this.#host.remove();
    this.#host = null;
    if (this.#frame !== null) cancelAnimationFrame(this.#frame);
    this.#frame = null;
    this.#editable.removeAttribute("aria-controls");
    this.#editable.removeAttribute("aria-activedescendant");
  }

  #schedulePositioning(): void {
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = null;
      this.#positionTypeahead();
    });
  }

  #positionTypeahead(): void {
    const list = this.#host?.querySelector<HTMLElement>(".mention-suggestions");
    if (!list || !this.#pending) return;
    const { start } = this.#pending;
    // The at sign itself: a caret before it can stand at the end of the line above.
    const sign = rangeForCharRange(this.#editable, start, start + 1);
    const rect = [...(sign?.getClientRects() ?? [])].at(-1);
    if (!rect) return;
    const left = this.#editable.getBoundingClientRect().left;
    const visibleTop = visualViewport?.offsetTop ?? 0;
    const visibleBottom = visibleTop + (visualViewport?.height ?? innerHeight);
    const isAbove = this.#getDirection() === "up";
    const space = (isAbove ? rect.top - visibleTop : visibleBottom - rect.bottom) - MARGIN_PX;
    list.classList.toggle("above", isAbove);
    Object.assign(list.style, {
      top: isAbove ? "auto" : `${rect.bottom}px`,
      bottom: isAbove ? `${innerHeight - rect.top}px` : "auto",
      left: `${left}px`,
      maxWidth: `${innerWidth - left - MARGIN_PX}px`,
      maxHeight: `${Math.max(space, MIN_HEIGHT_PX)}px`,
    });
  }

  #mentionSuggestionsTemplate(): TemplateResult {
    return html`<div class="mention-suggestions" role="listbox" id=${this.#listId} aria-label="People">
      ${
        this.mentionSuggestions.length === 0
          ? html`<div class="mention-suggestions-empty" role="status">No results</div>`
          : this.mentionSuggestions.map((actor, index) => this.#suggestionTemplate(actor, index))
      }
    </div>`;
  }

  #suggestionTemplate(actor: ProfileViewBasic, index: number): TemplateResult {
    const isSelected = index === this.selectedSuggestionIndex;
    return html`<div
      class=${classnames("mention-suggestion", { selected: isSelected })}
      role="option"
      id=${`${this.#listId}-${index}`}
      aria-selected=${String(isSelected)}
      @click=${() => this.#select(actor)}
    >
      ${avatarTemplate({ author: actor, clickAction: "none" })}
      <div class="mention-suggestion-names">
        <div class="mention-suggestion-name" dir="auto">${getDisplayName(actor)}</div>
        <div class="mention-suggestion-handle">@${actor.handle}</div>
      </div>
    </div>`;
  }
}
