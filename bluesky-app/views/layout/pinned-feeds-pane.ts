import { html, nothing, render, type TemplateResult } from "lit-html";
import { cdnImageUrl } from "../../core/dataHelpers.ts";
import { hashtagIconTemplate, homeIconTemplate } from "../../core/icons.ts";
import { Signal } from "../../core/signals.ts";
import { classnames } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { SidePane } from "./side-pane.ts";

const SKELETON_COUNT = 5;

function pictureTemplate(item: HydratedPinnedItem): TemplateResult {
  if (item.type === "timeline") return homeIconTemplate({ filled: true });
  const { avatar } = item.data;
  const source = avatar ? cdnImageUrl(avatar) : `/img/${item.type}-avatar-fallback.svg`;
  return html`<img src=${source} alt="" loading="lazy" decoding="async" />`;
}

const skeletonTemplate = (_value: unknown, position: number) =>
  html`<div class="pinned-feed" aria-hidden="true">
    <span class="pinned-feed-picture skeleton"></span>
    <span class="skeleton" style=${`width: ${position % 2 === 0 ? 60 : 80}%`}></span>
  </div>`;

/** The feeds that the user has pinned; choosing one makes it the home screen's. */
export class PinnedFeedsPane extends SidePane {
  static observedAttributes = ["show-selected", "more-feeds-active"];
  $failed = new Signal.State(false);

  protected prepare(): void {
    this.$failed = new Signal.State(false);
  }

  protected override async load(): Promise<void> {
    const { $failed } = this;
    try {
      await this.dataLayer?.declarative.ensurePinnedItems();
    } catch (error) {
      console.warn("Could not load pinned feeds", error);
      $failed.set(true);
    }
  }

  protected draw(dataLayer: DataLayer): void {
    dataLayer.requests.statusStore.follow("loadPinnedItems");
    const items = dataLayer.derived.$hydratedPinnedItems.get();
    // They may have come since this pane's own attempt.
    if (this.$failed.get() && items === null) {
      render(nothing, this);
      return;
    }
    const selectedUri = this.hasAttribute("show-selected")
      ? (dataLayer.derived.$selectedFeedUri.get() ?? items?.[0]?.uri)
      : null;
    const areMoreActive = this.hasAttribute("more-feeds-active");
    render(
      html`<nav class="pane pinned-feeds" aria-label="Pinned feeds">
        ${
          items
            ? items.map((item) => this.#itemTemplate(dataLayer, item, item.uri === selectedUri))
            : Array.from({ length: SKELETON_COUNT }, skeletonTemplate)
        }
        <a
          class=${classnames("pinned-feed manage-feeds", { active: areMoreActive })}
          href="/feeds"
          aria-current=${areMoreActive ? "page" : nothing}
          ><span class="pinned-feed-picture">${hashtagIconTemplate()}</span><span>Manage feeds</span></a
        >
      </nav>`,
      this,
    );
  }

  #itemTemplate(dataLayer: DataLayer, item: HydratedPinnedItem, isActive: boolean): TemplateResult {
    return html`<button
      type="button"
      class=${classnames("pinned-feed", { active: isActive })}
      title=${item.displayName}
      aria-current=${isActive ? "true" : nothing}
      @click=${() => this.#choose(dataLayer, item.uri)}
      ><span class="pinned-feed-picture">${pictureTemplate(item)}</span
      ><span class="pinned-feed-name" dir="auto">${item.displayName}</span></button
    >`;
  }

  #choose(dataLayer: DataLayer, feedUri: string): void {
    if (window.location.pathname === "/") {
      window.dispatchEvent(new CustomEvent("home-feed-select", { detail: feedUri }));
      return;
    }
    dataLayer.mutations.setSelectedFeedUri(feedUri);
    void window.router.go("/");
  }
}
PinnedFeedsPane.register();
