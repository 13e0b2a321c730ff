import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { getImagesFromDraftPost, getLocalRefsFromDraft } from "../../core/dataHelpers.ts";
import { playIconTemplate, trashCanIconTemplate } from "../../core/icons.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import { ReactiveStore, Signal } from "../../core/signals.ts";
import { classnames, displayRelativeTime } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedDraftPost, HydratedDraftView } from "../../dataLayer/derived/drafts.ts";
import { getDraftDeviceId } from "../../dataLayer/posting/drafts.ts";
import { parseGifFromUrl } from "../../dataLayer/posting/embedHelpers.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import { pagedListTemplate } from "../../ui/lists/pagedList.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";
import { sheetHeaderTemplate } from "../../ui/sheets/sheetHeader.ts";

class DraftsState extends ReactiveStore {
  readonly $isLoadingMore = new Signal.State(false);

  constructor() {
    super("drafts-dialog");
  }
}

type MediaTable = ReturnType<DataLayer["draftMediaStore"]["$media"]["get"]>;

interface LocalMedia {
  localRef?: { path?: string };
  exists?: boolean;
  previewUrl?: string | null;
}
interface DraftImage extends LocalMedia {
  alt?: string;
}
const getImages = (post: HydratedDraftPost): DraftImage[] => getImagesFromDraftPost(post);

interface DraftSummary {
  text: string;
  isFromHere: boolean;
  isMissingMedia: boolean;
  hasQuotes: boolean;
  morePosts: number;
}

function summarize({ draft, posts }: HydratedDraftView, media: MediaTable): DraftSummary {
  // The list comes before its files are looked up; only what was looked for can be missing.
  const isMissing = ({ exists, localRef }: LocalMedia) =>
    exists === false && media[localRef?.path ?? ""] === null;
  return {
    text: posts[0]?.text ?? "",
    isFromHere: draft.deviceId === getDraftDeviceId(),
    isMissingMedia: posts.some((post) =>
      [...getImages(post), ...(post.embedVideos ?? []).slice(0, 1)].some(isMissing),
    ),
    hasQuotes: posts.some((post) => (post.embedRecords?.length ?? 0) > 0),
    morePosts: posts.length - 1,
  };
}

function draftMediaTemplate(post: HydratedDraftPost): TemplateResult | typeof nothing {
  const images = getImages(post).filter(({ previewUrl }) => previewUrl);
  const gif = parseGifFromUrl(post.embedExternals?.[0]?.uri ?? "");
  const hasVideo = post.embedVideos?.[0]?.exists === true;
  if (images.length === 0 && !gif && !hasVideo) return nothing;
  return html`<span class="draft-media">
    ${images.map(({ previewUrl, alt }) => html`<img src=${previewUrl} alt=${alt ?? ""} loading="lazy" />`)}
    ${gif ? html`<img src=${gif.url} alt=${gif.alt} loading="lazy" referrerpolicy="no-referrer" />` : nothing}
    ${hasVideo ? html`<span class="draft-video" role="img" aria-label="Video">${playIconTemplate()}</span>` : nothing}
  </span>`;
}

function draftTagsTemplate(summary: DraftSummary): TemplateResult | typeof nothing {
  const { isFromHere, isMissingMedia, hasQuotes, morePosts } = summary;
  const tags = [
    isMissingMedia && !isFromHere && "Media stored on another device",
    isMissingMedia && isFromHere && "Missing media",
    hasQuotes && "Quote post",
    morePosts > 0 && (morePosts === 1 ? "1 more post" : `${morePosts} more posts`),
  ].filter((tag) => tag !== false);
  if (tags.length === 0) return nothing;
  return html`<span class="draft-tags">
    ${tags.map((tag) => html`<span class=${classnames("draft-tag", { warning: tag === "Missing media" })}>${tag}</span>`)}
  </span>`;
}

/** The drafts on the account's server, to go on with or to throw away; used once for each opening. */
export class DraftsDialog extends SheetElement {
  declare dataLayer: DataLayer;
  protected readonly closingEvent = "dialog-closed";
  readonly #state = new DraftsState();
  #didAskForDrafts = false;

  override connectedCallback(): void {
    super.connectedCallback();
    if (this.#didAskForDrafts || !this.isConnected) return;
    this.#didAskForDrafts = true;
    void this._loadInitial();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      scrollContainer: this.dialog.querySelector(".drafts-list"),
      dragHandle: this.dialog.querySelector("header"),
      disableWhenKeyboardOpen: true,
      // The drafts are buttons themselves, and fill the list.
      ignoreTouchTarget: (touched) => touched.closest("button:not(.draft-content)") !== null,
    };
  }

  /** Also when some are stored: one that was posted elsewhere since must not be posted again. */
  async _loadInitial(): Promise<void> {
    try {
      await this.dataLayer.requests.loadDrafts({ reload: true });
    } catch (error) {
      console.error("Failed to load drafts", error);
    }
  }

  async _loadMore(): Promise<void> {
    const { $isLoadingMore } = this.#state;
    $isLoadingMore.set(true);
    try {
      await this.dataLayer.requests.loadDrafts();
    } catch (error) {
      console.error("Failed to load more drafts", error);
    }
    $isLoadingMore.set(false);
  }

  /** The draft comes back while the sheet slides away. */
  _onSelect(draftView: HydratedDraftView): void {
    void this.close();
    this.dispatchEvent(new CustomEvent("draft-selected", { detail: { draftView } }));
  }

  async _onDelete({ id, draft }: HydratedDraftView): Promise<void> {
    const isConfirmed = await confirmModal("This draft will be permanently deleted.", {
      title: "Discard draft?",
      confirmButtonText: "Delete",
      confirmButtonStyle: "danger",
    });
    if (!isConfirmed) return;
    try {
      await this.dataLayer.mutations.deleteDraft({ draftId: id, localRefs: getLocalRefsFromDraft(draft) });
      this.dispatchEvent(new CustomEvent("draft-deleted", { detail: { draftId: id } }));
    } catch (error) {
      console.error("Failed to delete draft", error);
      showToast("Failed to delete draft", { style: "error" });
    }
  }

  protected draw(): void {
    this.dialog.classList.add("bottom-sheet-stacked", "no-handle", "drafts-dialog");
    this.dialog.setAttribute("aria-labelledby", "drafts-title");
    render(
      html`${sheetHeaderTemplate({ titleId: "drafts-title", title: "Drafts", onBack: () => this.close() })}
        <div class="drafts-list sheet-scroll-region">${this.#listTemplate()}</div>`,
      this.dialog,
    );
  }

  #listTemplate(): TemplateResult {
    const { derived, requests } = this.dataLayer;
    const page = derived.$hydratedDrafts.get();
    const failure = requestErrorTemplate(requests, "loadDrafts", "Failed to load drafts");
    const spinner = loadingTemplate("Loading drafts");
    if (!page) return failure ?? spinner;
    if (page.drafts.length === 0 && !page.cursor) return html`<p class="empty-state">No drafts yet</p>`;
    const list = html`<ul>
      ${repeat(
        page.drafts,
        ({ id }) => id,
        (view) => this.draftItemTemplate(view),
      )}
    </ul>`;
    const end = failure ?? (this.#state.$isLoadingMore.get() ? spinner : nothing);
    return pagedListTemplate({
      rowCount: page.drafts.length,
      hasMore: page.cursor,
      onLoadMore: () => this._loadMore(),
      content: html`${list}${end}`,
    });
  }

  draftItemTemplate(view: HydratedDraftView): TemplateResult {
    const summary = summarize(view, this.dataLayer.draftMediaStore.$media.get());
    const [first] = view.posts;
    return html`<li class="draft">
      <button type="button" class="draft-content" @click=${() => this._onSelect(view)}>
        <time class="draft-time" datetime=${view.updatedAt}>${displayRelativeTime(view.updatedAt)}</time>
        ${summary.text ? html`<span class="draft-text" dir="auto">${summary.text}</span>` : nothing}
        ${first && summary.isFromHere ? draftMediaTemplate(first) : nothing} ${draftTagsTemplate(summary)}
      </button>
      <button
        type="button"
        class="icon-button draft-delete"
        aria-label="Delete draft"
        @click=${() => void this._onDelete(view)}
      >
        ${trashCanIconTemplate()}
      </button>
    </li>`;
  }
}
DraftsDialog.register();
