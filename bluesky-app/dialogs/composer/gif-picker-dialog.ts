import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { closeIconTemplate } from "../../core/icons.ts";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { ReactiveStore, Signal } from "../../core/signals.ts";
import { isMobileViewport } from "../../core/utils.ts";
import type { GifObject } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { gifProxyUrl } from "../../dataLayer/posting/embedHelpers.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import { sheetSearchFieldTemplate } from "../../ui/controls/searchField.ts";
import "../../ui/controls/app-icon.ts";
import "../../ui/lists/infinite-scroll-container.ts";
import type { LoadMoreDetail } from "../../ui/lists/infinite-scroll-container.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";

export const SEARCH_DEBOUNCE_MS = 300;

interface GifCategory {
  id: string;
  /** Null for the GIFs that were picked before; empty for those that the service features. */
  query: string | null;
  label: string;
  icon: string;
}
const GIF_CATEGORIES: readonly GifCategory[] = [
  { id: "recents", query: null, label: "Recent GIFs", icon: "clock-line" },
  { id: "trending", query: "", label: "Trending GIFs", icon: "pulse-line" },
  { id: "love", query: "love", label: "Love GIFs", icon: "heart-line" },
  { id: "happy", query: "happy", label: "Happy GIFs", icon: "emoji-smile-line" },
  { id: "sad", query: "cry", label: "Sad GIFs", icon: "emoji-sad-line" },
  { id: "party", query: "congratulations", label: "Party GIFs", icon: "celebrate-line" },
  { id: "yes", query: "yes", label: "Yes GIFs", icon: "thumbs-up-line" },
];

class GifPickerState extends ReactiveStore {
  readonly $query = new Signal.State("");
  readonly $debouncedQuery = new Signal.State("");
  readonly $activeCategory = new Signal.State("trending");

  constructor() {
    super("gif-picker-dialog");
  }
}

function getAspectRatio({ media_formats: { tinygif } }: GifObject): number {
  const [width, height] = tinygif?.dims ?? [];
  return width && height ? width / height : 1;
}

/** Each GIF joins the column that is shortest so far, so that those already shown keep their place. */
export function splitIntoColumns(gifs: readonly GifObject[], count: number): GifObject[][] {
  const columns = Array.from({ length: count }, () => ({ gifs: [] as GifObject[], height: 0 }));
  for (const gif of gifs) {
    const shortest = columns.reduce((a, b) => (b.height < a.height ? b : a));
    shortest.gifs.push(gif);
    shortest.height += 1 / getAspectRatio(gif);
  }
  return columns.map((column) => column.gifs);
}

/** Searches the GIF service, or shows a few subjects, for the one GIF of a post. */
export class GifPickerDialog extends SheetElement {
  dataLayer: DataLayer | null = null;
  protected readonly closingEvent = "dialog-closed";
  readonly #state = new GifPickerState();
  #debounce: ReturnType<typeof setTimeout> | undefined;
  #requestedQuery: string | null = null;
  #resetsScroll = false;

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    clearTimeout(this.#debounce);
  }

  get #body(): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(".gif-picker-body");
  }

  override open(): void {
    const wasOpen = this.dialog.open;
    if (!wasOpen) {
      clearTimeout(this.#debounce);
      this.#state.$query.set("");
      this.#state.$debouncedQuery.set("");
      this.#state.$activeCategory.set("trending");
      this.#requestedQuery = null;
    }
    super.open();
    if (wasOpen) return;
    if (!this.#resetsScroll) resetScrollOnBlur(this.dialog, this.dialog);
    this.#resetsScroll = true;
    this._loadForCurrentState();
  }

  override close(): Promise<void> {
    clearTimeout(this.#debounce);
    return super.close();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      scrollContainer: this.#body,
      ignoreTouchTarget: (touched) => touched.closest("button, input") !== null,
    };
  }

  /** The query whose results are shown; null while the GIFs picked before are. */
  _getEffectiveState(): { query: string | null } {
    const typed = this.#state.$debouncedQuery.get();
    if (typed) return { query: typed };
    const activeId = this.#state.$activeCategory.get();
    return { query: GIF_CATEGORIES.find(({ id }) => id === activeId)?.query ?? null };
  }

  _loadForCurrentState(): void {
    const { query } = this._getEffectiveState();
    if (query === this.#requestedQuery) return;
    this.#requestedQuery = query;
    if (query === null) return;
    this.#body?.scrollTo({ top: 0 });
    this.dataLayer?.requests
      .loadGifs(query)
      .catch((error: unknown) => console.error("Failed to load GIFs", error));
  }

  _onSearchInput(text: string): void {
    clearTimeout(this.#debounce);
    this.#state.$query.set(text);
    const query = text.trim();
    const search = () => {
      this.#state.$debouncedQuery.set(query);
      this._loadForCurrentState();
    };
    if (query) this.#debounce = setTimeout(search, SEARCH_DEBOUNCE_MS);
    else search();
  }

  _onClearSearch(): void {
    this._onSearchInput("");
    this.dialog.querySelector("input")?.focus({ preventScroll: true });
  }

  _onSelectCategory(id: string): void {
    this.#state.$activeCategory.set(id);
    this.#body?.scrollTo({ top: 0 });
    this._loadForCurrentState();
  }

  _onRetry(): void {
    this.#requestedQuery = null;
    this._loadForCurrentState();
  }

  async _onLoadMore({ resume }: LoadMoreDetail): Promise<void> {
    const { query } = this._getEffectiveState();
    const cursor = this.dataLayer?.derived.$gifCursor.get();
    if (this.dataLayer && query !== null && cursor) {
      const { requests } = this.dataLayer;
      const { loading, error } = requests.statusStore.$statuses.get(`loadGifs-${query}`);
      if (!loading && !error) {
        try {
          await requests.loadGifs(query, { cursor });
        } catch (failure) {
          console.error("Failed to load more GIFs", failure);
        }
      }
    }
    resume();
  }

  async _onSelectGif(gif: GifObject): Promise<void> {
    this.dataLayer?.mutations
      .addRecentGif(gif)
      .catch((error: unknown) => console.error("Failed to save recent GIF", error));
    await this.close();
    this.dispatchEvent(new CustomEvent("gif-selected", { detail: { gif } }));
  }

  protected draw(): void {
    this.dialog.classList.add("bottom-sheet-stacked", "bottom-sheet-fullscreen", "gif-picker");
    this.dialog.setAttribute("aria-label", "GIF picker");
    const query = this.#state.$query.get();
    render(
      html`<header class="gif-picker-header">
          ${sheetSearchFieldTemplate({
            type: "search",
            value: query,
            label: "Search GIFs",
            placeholder: "Search KLIPY",
            clearLabel: "Clear GIF search",
            onInput: (text) => this._onSearchInput(text),
            onClear: () => this._onClearSearch(),
          })}
          <button type="button" class="icon-button" aria-label="Close" @click=${() => this.close()}>
            ${closeIconTemplate()}
          </button>
        </header>
        ${query ? nothing : this.#categoriesTemplate()}
        <div class="gif-picker-body sheet-scroll-region">${this.dataLayer ? this.#bodyTemplate(this.dataLayer) : nothing}</div>`,
      this.dialog,
    );
  }

  #categoriesTemplate(): TemplateResult {
    const hasRecents = (this.dataLayer?.derived.$recentGifs.get().length ?? 0) > 0;
    const active = this.#state.$activeCategory.get();
    return html`<nav class="gif-categories" aria-label="Kinds of GIFs">
      ${GIF_CATEGORIES.filter(({ id }) => id !== "recents" || hasRecents).map(
        ({ id, label, icon }) =>
          html`<button
            type="button"
            class="gif-category"
            aria-label=${label}
            title=${label}
            aria-current=${id === active ? "true" : nothing}
            @click=${() => this._onSelectCategory(id)}
          >
            <app-icon icon=${icon}></app-icon>
          </button>`,
      )}
    </nav>`;
  }

  #bodyTemplate({ derived, requests }: DataLayer): TemplateResult {
    const { query } = this._getEffectiveState();
    if (query === null) {
      const recents = derived.$recentGifs.get();
      return recents.length > 0
        ? this.#gridTemplate(recents)
        : html`<p class="empty-state">No recent GIFs yet. Pick one to see it here.</p>`;
    }
    const { loading, error } = requests.statusStore.$statuses.get(`loadGifs-${query}`);
    const gifs = derived.$gifResults.get();
    const retryButton = html`<button type="button" class="rounded-button" @click=${() => this._onRetry()}>Retry</button>`;
    if (!gifs?.length) {
      if (error && !loading) {
        return html`<div class="empty-state" role="alert">
          <strong>Couldn't load GIFs</strong>
          <p>There was a problem loading GIFs. Check your connection and try again.</p>
          ${retryButton}
        </div>`;
      }
      if (loading || !gifs) {
        return loadingTemplate("Loading GIFs");
      }
      const isTyped = this.#state.$debouncedQuery.get() !== "";
      return html`<p class="empty-state" role="status">
        ${isTyped ? `No GIFs found for "${query}".` : "No GIFs to show right now. Try again in a moment."}
      </p>`;
    }
    return html`<infinite-scroll-container
        lookahead="1200px"
        ?disabled=${!derived.$gifCursor.get() || loading || Boolean(error)}
        @load-more=${(event: CustomEvent<LoadMoreDetail>) => void this._onLoadMore(event.detail)}
      >
        ${this.#gridTemplate(gifs)}
      </infinite-scroll-container>
      ${
        error && !loading
          ? html`<div class="gif-picker-end" role="alert">Couldn't load more GIFs. ${retryButton}</div>`
          : loading
            ? loadingTemplate("Loading GIFs")
            : nothing
      }`;
  }

  #gridTemplate(gifs: readonly GifObject[]): TemplateResult {
    return html`<div class="gif-grid">
      ${splitIntoColumns(gifs, isMobileViewport() ? 2 : 3).map(
        (column) =>
          html`<div class="gif-column">
            ${repeat(
              column,
              ({ id }) => id,
              (gif) => this.#tileTemplate(gif),
            )}
          </div>`,
      )}
    </div>`;
  }

  #tileTemplate(gif: GifObject): TemplateResult {
    const title = gif.title ?? "";
    return html`<button
      type="button"
      class="gif-tile"
      style=${`aspect-ratio: ${getAspectRatio(gif)}`}
      aria-label=${`Select GIF "${title}"`}
      @click=${() => void this._onSelectGif(gif)}
    >
      <img class="gif-tile-image" src=${gifProxyUrl(gif.media_formats.tinygif?.url) ?? nothing} alt=${title} loading="lazy" />
    </button>`;
  }
}
GifPickerDialog.register();
