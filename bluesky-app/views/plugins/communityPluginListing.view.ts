/*
 * Draws the page of a single community plugin with its facts, its README and an install button.
 * When the page is shown, the registry's listings are loaded first and the plugin's repository is
 * then asked for its version and README, with a limit on how long the page waits. Results go into
 * signals, and the page effect that reads them draws again when they change. The listing is
 * computed from the plugin service's shared list, so a change there reaches the page without a
 * request of its own.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import "./rendered-markdown.ts";
import { moreMenuIconTemplate } from "../../core/icons.ts";
import { getPermalinkForCommunityPlugin, linkToLogin } from "../../core/navigation.ts";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { noop, withTimeout } from "../../core/utils.ts";
import { RequestTracker } from "../../dataLayer/requestTracker.ts";
import { isUnanswered } from "../../network/api.ts";
import type { CommunityPlugin } from "../../plugins/catalogue/pluginListings.ts";
import { repoWebUrl } from "../../plugins/catalogue/sourceProvider.ts";
import { PermissionsDeclinedError, type PluginService } from "../../plugins/pluginService.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { getMenuPosition } from "../../ui/menus/menuPosition.ts";
import { copyToClipboard, menuGroupTemplate, openContextMenu } from "../../ui/menus/menus.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { authorTemplate, confirmUninstall, localBadgeTemplate, messageTemplate } from "./pluginParts.ts";

type Action = "install" | "uninstall";

/**
 * Names under which the tracker keeps the two requests; the error message is looked up by the same
 * name.
 */
const LISTINGS = "loadRegistryListings";
const DETAILS = "loadDetails";
/** A silent repository keeps nobody from what the registry says; its own words then come later. */
const DETAILS_PATIENCE_MS = 3000;

/**
 * Holds what the page knows and what is under way, apart from the drawing.
 */
class ListingState extends ReactiveStore {
  readonly tracker = new RequestTracker();
  /**
   * Null until the repository has answered, and the page leaves the version out meanwhile.
   */
  $version = new Signal.State<string | null>(null);
  $readme = new Signal.State<string | null>(null);
  /**
   * Starts as true, so the first drawing shows the spinner and not "Plugin not found."
   */
  $loading = new Signal.State(true);
  /**
   * What the button is busy with; null means it can be pressed.
   */
  $pendingAction = new Signal.State<Action | null>(null);
  /**
   * Null both before the listings are there and when none has this id, which is why drawing checks
   * $loading first.
   */
  readonly $listing: Signal.Computed<CommunityPlugin | null>;
  readonly #pluginService: PluginService;

  constructor(pluginService: PluginService, pluginId: string) {
    super("communityPluginListingView");
    this.#pluginService = pluginService;
    this.$listing = new Signal.Computed(
      () => pluginService.$registryListings.get()?.find(({ id }) => id === pluginId) ?? null,
    );
  }

  /**
   * The requests run one after the other, because the repository to ask stands in the listing.
   * Failures are caught on the way, so the loading state ends in either case.
   */
  async load(): Promise<void> {
    const loadListings = () => this.#pluginService.loadRegistryListings();
    try {
      // A retry runs the whole load again and not just this request, since the details depend on
      // the listings.
      await this.tracker.run(LISTINGS, loadListings, { retry: () => this.load() });
    } catch (error) {
      // Not thrown on: a list loaded earlier may still hold the plugin, and its details are then
      // worth asking for.
      console.error("Failed to load plugin", error);
    }
    // Running out of time ends the wait and not the request. If the README takes five seconds, the
    // page is drawn without it after three, and it appears once its signal is set.
    await withTimeout(() => this.#loadDetails(), DETAILS_PATIENCE_MS).catch(noop);
    this.$loading.set(false);
  }

  /** What stands in the plugin's repository now, which is what an installation gets. The page does without it. */
  async #loadDetails(): Promise<void> {
    // Read untracked, so that no effect running this code comes to depend on the listing.
    const listing = untrack(() => this.$listing.get());
    if (!listing) return;
    const { id, repo = null } = listing;
    const load = async () => {
      // Waits for both and lets each set its own signal, so a README that fails doesn't cost the
      // page its version.
      const results = await Promise.allSettled([
        this.#pluginService.getLiveManifest(id, repo).then(({ version }) => this.$version.set(version)),
        this.#pluginService.getReadme(id, repo).then((readme) => this.$readme.set(readme)),
      ]);
      // Keeps the reasons in order, the manifest's first. If the manifest is refused and the
      // README goes unanswered, the README's reason is the one thrown.
      const failures = results.flatMap((result) => (result.status === "rejected" ? [result.reason] : []));
      // One that didn't get through is asked for again.
      if (failures.length > 0) throw failures.find(isUnanswered) ?? failures[0];
    };
    // The catch comes after the tracker's run, so the tracker learns of the failure while the
    // caller sees a normal end.
    await this.tracker
      .run(DETAILS, load, { retry: () => this.#loadDetails() })
      .catch((error: unknown) => console.warn("Failed to load the plugin's manifest or README", error));
  }

  /**
   * Installs or removes depending on the listing that the button was drawn with.
   */
  async toggleInstall({ id, name, installed }: CommunityPlugin): Promise<void> {
    // Only a removal is confirmed. Nothing is marked as pending yet, so a refusal leaves nothing
    // to undo.
    if (installed && !(await confirmUninstall(name))) return;
    // A second press can come before the button is drawn as busy.
    if (untrack(() => this.$pendingAction.get())) return;
    // Set with no await since the check above, so two quick presses can't both get past it.
    this.$pendingAction.set(installed ? "uninstall" : "install");
    try {
      if (installed) {
        await this.#pluginService.uninstallPlugin(id);
        showToast(`Uninstalled ${name}`);
      } else {
        await this.#pluginService.installPlugin(id);
        showToast(`Installed ${name}`, { style: "success" });
      }
    } catch (error) {
      // Declining the permissions is the user's own choice and not reported as a failure. The
      // finally block still runs.
      if (error instanceof PermissionsDeclinedError) return;
      const message = `Failed to ${installed ? "uninstall" : "install"} ${name}`;
      console.error(message, error);
      showToast(message, { style: "error" });
    } finally {
      // Also reached after an error or the early return; otherwise the button would stay disabled.
      this.$pendingAction.set(null);
    }
  }
}

function installButtonTemplate(state: ListingState, listing: CommunityPlugin): TemplateResult {
  const pendingAction = state.$pendingAction.get();
  const label = listing.installed ? "Uninstall" : "Install";
  // Follows the action and not the installed flag, which may already have changed while the action
  // is finishing. It is shown only when an action is pending.
  const pendingLabel = pendingAction === "install" ? "Installing" : "Uninstalling";
  return html`<button
    type="button"
    class="rounded-button ${listing.installed ? "" : "primary-button"} ${pendingAction ? "is-pending" : ""}"
    ?disabled=${pendingAction !== null}
    @click=${() => state.toggleInstall(listing)}
  >
    ${pendingAction ? html`${pendingLabel} <span class="spinner"></span>` : label}
  </button>`;
}

/** The repository's page on the web; null for a service that this client doesn't know. */
function getRepoWebUrl(repo: string): string | null {
  try {
    return repoWebUrl(repo);
  } catch {
    return null;
  }
}

function repositoryTemplate(repo: string | null | undefined): unknown {
  const address = repo ? getRepoWebUrl(repo) : null;
  // A plugin without a repository, or with one whose web page can't be worked out, simply gets no
  // such line.
  if (!address) return nothing;
  return html`<p class="plugin-repository">
    Repository: <a href=${address} target="_blank" rel="noopener noreferrer" data-external="true">${address}</a>
  </p>`;
}

/** One community plugin: what it is, who made it, and the button that installs it. */
export function communityPluginListingView({ root, params, context }: ScreenCall): void {
  const { isAuthenticated, pluginService } = context;
  const { pluginId = "" } = params;
  const state = new ListingState(pluginService, pluginId);

  const openMenu = (event: Event) => {
    const copyLink = () =>
      copyToClipboard(getPermalinkForCommunityPlugin(pluginId), "Link copied to clipboard");
    openContextMenu(
      getMenuPosition(event),
      menuGroupTemplate({ icon: "link-line", label: "Copy link to plugin", onClick: copyLink }),
    );
  };

  // The order of the checks matters: a missing listing means nothing while loading, and after that
  // a failed request has to be told apart from an unknown plugin.
  function contentTemplate(listing: CommunityPlugin | null): TemplateResult {
    if (state.$loading.get()) return loadingTemplate();
    if (!listing) {
      // The error template gives null or undefined when it has no failure to show, and only then
      // is the plugin said not to exist.
      return (
        requestErrorTemplate(state.tracker, LISTINGS, "Failed to load plugin") ??
        messageTemplate("Plugin not found.")
      );
    }
    state.tracker.statusStore.follow(DETAILS);
    const { name, author, repo, description } = listing;
    const version = state.$version.get();
    const readme = state.$readme.get();
    return html`<article class="plugin-listing">
      <div class="plugin-listing-top">
        <h2 class="plugin-name"><span class="plugin-name-text" dir="auto">${name}</span>${localBadgeTemplate(pluginId)}</h2>
        <p class="plugin-facts">
          ${version ? html`<span>Version: ${version}</span>` : nothing}${authorTemplate(author)}
        </p>
        ${repositoryTemplate(repo)} ${description ? html`<p dir="auto">${description}</p>` : nothing}
        ${
          isAuthenticated
            ? installButtonTemplate(state, listing)
            : html`<a class="rounded-button primary-button" href=${linkToLogin()}>Sign in to install</a>`
        }
      </div>
      ${readme ? html`<rendered-markdown class="plugin-readme" dir="auto" content=${readme}></rendered-markdown>` : nothing}
    </article>`;
  }

  // Without a listing there is no name, so the title is undefined until one is found.
  bindPageTitle(root, () => state.$listing.get()?.name);
  onPageShow(root, ({ action }) => {
    // A restored page keeps the state it already has; any other way of showing it loads again.
    if (action !== "restore") void state.load();
  });
  // The signals read while drawing, those inside contentTemplate included, are what make this run
  // again.
  pageEffect(root, () => {
    // Read once and passed on, so the header's menu button and the content go by the same listing.
    const listing = state.$listing.get();
    const header = headerTemplate({
      title: "Community plugins",
      backButtonFallbackRoute: "/plugins/community",
      rightItemTemplate: listing
        ? () => html`<button
            type="button"
            class="icon-button"
            aria-label="More"
            aria-haspopup="menu"
            @click=${openMenu}
          >
            ${moreMenuIconTemplate()}
          </button>`
        : null,
    });
    render(html`${header}<main class="plugins-screen">${contentTemplate(listing)}</main>`, root);
  });
}
