import { html, nothing, type TemplateResult } from "lit-html";
import "./infinite-scroll-container.ts";
import { loadMoreHandler } from "./paging.ts";

const LOOKAHEAD = "2500px";

const moreToComeTemplate = (): TemplateResult =>
  html`<div class="feed-end"><div class="spinner" role="status" aria-label="Loading"></div></div>`;

/** Where a list ends that goes on: what went wrong with its next page stands there too. */
export const listEndTemplate = (failure: unknown): unknown => failure ?? moreToComeTemplate();

export const endMessageTemplate = (message: string): TemplateResult =>
  html`<div class="feed-end-message">${message}</div>`;

/** The cursor of the next page, or whether there is one. */
export type NextPage = string | boolean | null | undefined;

/** Rows that ask for the next page when the reader comes near their end. */
export function pagedListTemplate({
  rowCount,
  hasMore,
  onLoadMore,
  content,
}: {
  rowCount: number;
  hasMore: NextPage;
  onLoadMore: (() => unknown) | null | undefined;
  content: unknown;
}): TemplateResult {
  // Without a cursor the number of rows tells one page from the next, unless that brings nothing.
  const cursor = hasMore === true ? String(rowCount) : hasMore || null;
  return html`<infinite-scroll-container
    lookahead=${LOOKAHEAD}
    page=${cursor ?? nothing}
    ?disabled=${!hasMore || !onLoadMore}
    @load-more=${loadMoreHandler(cursor, onLoadMore)}
  >${content ?? nothing}</infinite-scroll-container>`;
}
