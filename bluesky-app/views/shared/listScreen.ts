import { html, nothing, render } from "lit-html";
import { bindPageTitle, onPageShow, pageEffect } from "../../router.ts";
import { type HeaderOptions, headerTemplate } from "../../templates/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { loadErrorTemplate } from "./loadError.ts";

export interface ListScreenOptions {
  /** Names the screen in its element and in debug output. */
  id: string;
  pageTitle: () => string;
  header: () => HeaderOptions;
  /** What stands above the list, if anything. */
  description?: string;
  /** Under this key the loader records how it went. */
  statusKey: string;
  errorText: string;
  list: () => unknown;
  /** Loads the first page, and whatever else the screen shows. */
  load: () => Promise<unknown>[];
}

/** A header over one endless list: loaded anew when a link leads here, kept as it was for the way back. */
export function showListScreen({ root, context }: ScreenCall, options: ListScreenOptions): void {
  const { $statuses } = context.dataLayer.requests.statusStore;
  bindPageTitle(root, options.pageTitle);
  pageEffect(
    root,
    () => {
      const { error } = $statuses.get(options.statusKey);
      if (error) console.error(options.errorText, error);
      render(
        html`<div id=${options.id}>
          ${headerTemplate(options.header())}
          <main>
            ${options.description ? html`<p class="screen-description">${options.description}</p>` : nothing}
            ${error ? loadErrorTemplate(options.errorText) : options.list()}
          </main>
        </div>`,
        root,
      );
    },
    { debugName: options.id },
  );
  onPageShow(root, ({ action }) => {
    if (action === "restore") return;
    for (const load of options.load()) {
      load.catch((error: unknown) => console.warn(`[${options.id}] could not load`, error));
    }
  });
}
