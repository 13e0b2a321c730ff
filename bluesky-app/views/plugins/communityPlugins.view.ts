/*
 * Draws the list of community plugins, with an introduction and a sign-in link for visitors who
 * aren't signed in. Loading starts when the page is shown and when its active navigation entry is
 * pressed. The request's result isn't used directly: the page effect reads the listings from the
 * plugin service's signal, while the tracker supplies the error message.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { linkToCommunityPlugin, linkToLogin } from "../../core/navigation.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { RequestTracker } from "../../dataLayer/requestTracker.ts";
import type { CommunityPlugin } from "../../plugins/catalogue/pluginListings.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import { drawEach } from "../../ui/drawing/drawEach.ts";
import type { ScreenCall } from "../../viewContext.ts";
import {
  authorTemplate,
  chevronTemplate,
  globeTemplate,
  localBadgeTemplate,
  messageTemplate,
} from "./pluginParts.ts";

/**
 * Ties the request to its error message: both are looked up in the tracker under this name.
 */
const LISTINGS = "loadRegistryListings";

const introductionTemplate = () => html`<section class="plugins-introduction">
  ${globeTemplate()}
  <h2>Extend this client with plugins</h2>
  <p>
    Community plugins are built by other people using this client. They can add new themes, display options, and
    functionality to the app.
  </p>
  <a class="rounded-button primary-button" href=${linkToLogin()}>Sign in to install</a>
</section>`;

/**
 * The link wraps all the text of the row, and the chevron outside it is only a sign that the row
 * leads somewhere.
 */
function listingRowTemplate({ id, name, description, author, installed }: CommunityPlugin): TemplateResult {
  return html`<li class="plugin-row" data-plugin-id=${id}>
    <a class="plugin-info" href=${linkToCommunityPlugin(id)}>
      <span class="plugin-name"
        ><span class="plugin-name-text" dir="auto">${name}</span>${localBadgeTemplate(id)}${
          installed ? html`<span class="plugin-badge installed">Installed</span>` : nothing
        }</span
      >
      ${description ? html`<span class="plugin-description" dir="auto">${description}</span>` : nothing}
      <span class="plugin-facts">${authorTemplate(author)}</span>
    </a>
    ${chevronTemplate()}
  </li>`;
}

/** What other people have built, to look at and install. */
export function communityPluginsView({ root, layout, context }: ScreenCall): void {
  const { isAuthenticated, pluginService } = context;
  const tracker = new RequestTracker();
  // Passes itself on as the retry, so a repeated attempt runs through the same tracker under the
  // same name.
  const loadListings = (): Promise<unknown> =>
    tracker.run(LISTINGS, () => pluginService.loadRegistryListings(), { retry: loadListings });
  const startLoading = () => {
    // The catch keeps the rejection from going unhandled. The user learns of the failure through
    // the tracker, in listTemplate.
    loadListings().catch((error: unknown) => console.error("Failed to load plugins", error));
  };

  function listTemplate(): TemplateResult {
    // Fetched before the branches because it has two places: instead of the list when there is
    // none, and below it when an earlier load left one.
    const failure = requestErrorTemplate(tracker, LISTINGS, "Failed to load plugins");
    const listings = pluginService.$registryListings.get();
    // No list at all means that no load has succeeded yet, so either the failure or the spinner is
    // shown.
    if (!listings) return failure ?? loadingTemplate();
    // An empty list is an answer, unlike a missing one, and gets its own message.
    if (listings.length === 0)
      return messageTemplate("No community plugins to show", "The registry is empty right now.");
    return html`<ul class="plugin-list">
        ${drawEach(listings, listingRowTemplate)}
      </ul>
      ${failure ?? nothing}`;
  }

  bindPageTitle(root, () => "Community plugins");
  bindToPage(root, layout, "active-nav-click", startLoading);
  onPageShow(root, ({ action }) => {
    // On a restore the page is drawn from the listings that the service still holds, without a new
    // request.
    if (action !== "restore") startLoading();
  });
  pageEffect(root, () => {
    render(
      html`${headerTemplate({ title: "Community plugins" })}
        <main class="plugins-screen">${isAuthenticated ? nothing : introductionTemplate()} ${listTemplate()}</main>`,
      root,
    );
  });
}
