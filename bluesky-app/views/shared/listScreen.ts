import { html, nothing, render } from "lit-html";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { type HeaderOptions, headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import type { ScreenCall } from "../../viewContext.ts";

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
  /** Of other requests that bring what the header shows. */
  otherStatusKeys?: string[];
  /** `failure` says what went wrong with the first page or the next one; it stands where the list ends. */
  list: (failure: unknown) => unknown;
  /** Loads the first page, and whatever else the screen shows. */
  load: () => Promise<unknown>[];
}

/** A header over one endless list: loaded anew when a link leads here, kept as it was for the way back. */
export function showListScreen({ root, context }: ScreenCall, options: ListScreenOptions): void {
  const { requests } = context.dataLayer;
  bindPageTitle(root, options.pageTitle);
  pageEffect(
    root,
    () => {
      requests.statusStore.follow(...(options.otherStatusKeys ?? []));
      const failure = requestErrorTemplate(requests, options.statusKey, options.errorText);
      render(
        html`<div id=${options.id}>
          ${headerTemplate(options.header())}
          <main>
            ${options.description ? html`<p class="screen-description">${options.description}</p>` : nothing}
            ${options.list(failure)}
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
