/*
 * Asks for the trends once the pane is in the page and draws one of four things: placeholders
 * while waiting, rows, an error with a retry button, or nothing. The trends come from the data
 * layer's signal rather than from load() itself, so they also appear when something else has
 * fetched them. $failed adds what the signal can't tell, that this pane's attempt is over. draw()
 * reads these signals and the preference, and runs again when one of them changes.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { moreMenuIconTemplate, trendingIconTemplate } from "../../core/icons.ts";
import { validateReturnToParam } from "../../core/navigation.ts";
import { displayPreferences } from "../../core/page/displayPreferences.ts";
import { Signal, untrack } from "../../core/signals.ts";
import type { TrendView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { isNotOffered } from "../../network/api.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import "../../ui/controls/container-link.ts";
import { SidePane } from "./side-pane.ts";

const TREND_LIMIT = 5;

interface TrendRow {
  rank: number;
  label: string;
  href: string;
}

/** The first trends whose links stay inside the client. */
export function toRows(trends: readonly Pick<TrendView, "topic" | "displayName" | "link">[]): TrendRow[] {
  // Filters before it cuts, so unusable links take no places: with one unusable link among six,
  // the other five all become rows. An empty displayName falls back to the topic as well.
  return trends
    .filter(({ link }) => validateReturnToParam(link) !== null)
    .slice(0, TREND_LIMIT)
    .map(({ topic, displayName, link }, position) => ({
      rank: position + 1,
      label: displayName || topic,
      href: link,
    }));
}

const rowTemplate = ({ rank, label, href }: TrendRow) =>
  html`<container-link class="trend" href=${href}
    ><span class="trend-rank">${rank}.</span><span class="trend-label" dir="auto">${label}</span></container-link
  >`;

const skeletonTemplate = () =>
  html`<div class="trend" aria-hidden="true"><span class="skeleton"></span></div>`;

/** What people talk about now; a reader who doesn't care hides it for good. */
export class TrendingPane extends SidePane {
  $failed = new Signal.State(false);

  protected prepare(): void {
    this.$failed = new Signal.State(false);
  }

  override async load(): Promise<void> {
    // Holds on to the signal of this stay. If the pane leaves the page and returns during the
    // request, prepare() has made a new one, and a late failure of the old request can't mark the
    // new stay as failed.
    const { dataLayer, $failed } = this;
    if (!dataLayer) return;
    try {
      await dataLayer.requests.loadTrends({ limit: TREND_LIMIT });
    } catch (error) {
      console.warn("Could not load trends", error);
    }
    // Judges by the data, not by the exception: a failed request is no failure for the reader if
    // trends are there already. An empty list is an answer too and differs from null.
    if (untrack(() => dataLayer.derived.$trends.get()) === null) $failed.set(true);
  }

  handleRetry(): Promise<void> {
    // Takes the error away first, so the placeholders show during the new attempt.
    this.$failed.set(false);
    return this.load();
  }

  async handleHide(): Promise<void> {
    const isConfirmed = await confirmModal("You can turn this back on in Appearance settings.", {
      title: "Hide trending topics?",
      confirmButtonText: "Hide",
    });
    // draw() reads this preference, so setting it is enough to empty the pane.
    if (isConfirmed) displayPreferences.$trendingHidden.set(true);
  }

  protected draw(dataLayer: DataLayer): void {
    const { error } = dataLayer.requests.statusStore.$statuses.get("loadTrends");
    const trends = dataLayer.derived.$trends.get();
    // They may have come since this pane's own attempt.
    const hasFailed = this.$failed.get() && trends === null;
    // null stays null and means no answer yet; an empty list passes through toRows() and gives
    // zero rows.
    const rows = trends && toRows(trends);
    // After a failure the pane disappears only if the server doesn't offer trends, as with a 501.
    // Otherwise it disappears for zero rows. While rows is null the comparison is with undefined
    // and yields false, so the placeholders are drawn.
    const hasNothing = hasFailed ? isNotOffered(error) : rows?.length === 0;
    const isHidden = displayPreferences.$trendingHidden.get() || hasNothing;
    render(isHidden ? nothing : this.#paneTemplate(dataLayer, hasFailed, rows), this);
  }

  #paneTemplate({ isAuthenticated }: DataLayer, hasFailed: boolean, rows: TrendRow[] | null): TemplateResult {
    // The error goes before the rows. Without rows as many placeholders are drawn as there can be
    // trends, which keeps the pane from growing when they arrive.
    const body = hasFailed
      ? html`<div class="trending-error">
          <p>Error loading trends</p>
          <button type="button" class="rounded-button small-button" @click=${() => this.handleRetry()}>Try again</button>
        </div>`
      : (rows?.map(rowTemplate) ?? Array.from({ length: TREND_LIMIT }, skeletonTemplate));
    return html`<section class="pane trending" aria-labelledby="trending-title">
      <header class="pane-header">
        ${trendingIconTemplate()}
        <h2 id="trending-title">Trending</h2>
        ${
          // Only the settings bring the pane back, and visitors have none.
          isAuthenticated
            ? html`<button type="button" class="icon-button" aria-label="Trending options" @click=${() => this.handleHide()}>
                ${moreMenuIconTemplate()}
              </button>`
            : nothing
        }
      </header>
      ${body}
    </section>`;
  }
}
TrendingPane.register();
