/*
 * Builds the column as one template: the search field, or an empty placeholder on the search
 * screen, then the pinned feeds for signed-in readers, then the trends. The bare imports are there
 * for their effect, which is to make the custom elements known to the browser.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "./pinned-feeds-pane.ts";
import "./sidebar-search.ts";
import "./trending-pane.ts";
import type { MainLayoutOptions } from "./mainLayout.ts";

/** Search, the reader's feeds and what people talk about, beside the pages of wide windows. */
export function rightColumnTemplate({
  activeNavItem,
  dataLayer,
  isAuthenticated,
}: Pick<MainLayoutOptions, "activeNavItem" | "dataLayer" | "isAuthenticated">): TemplateResult {
  // lit-html sets the dotted values as properties before it inserts the nodes. SidePane relies on
  // that: its connectedCallback throws when dataLayer is still null.
  return html`
    ${
      // The search screen has a field of its own.
      activeNavItem === "search"
        ? html`<div class="sidebar-search-placeholder"></div>`
        : html`<sidebar-search .dataLayer=${dataLayer} .isAuthenticated=${isAuthenticated}></sidebar-search>`
    }
    ${
      isAuthenticated
        ? html`<pinned-feeds-pane
            .dataLayer=${dataLayer}
            ?show-selected=${activeNavItem === "home"}
            ?more-feeds-active=${activeNavItem === "feeds"}
          ></pinned-feeds-pane>`
        : nothing
    }
    <trending-pane .dataLayer=${dataLayer}></trending-pane>`;
}
