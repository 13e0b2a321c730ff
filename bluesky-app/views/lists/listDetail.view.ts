/*
 * Shows one list by joining its header, tabs and contents into a page that redraws from signals.
 * Loading is left to the ListLoader, and the owner's actions come from createOwnListActions, which
 * gets the same loader and presence as this view. What stays here is the choice of tab, the scroll
 * position of each tab and the decision when to load. The effect reads the list by listUri and
 * passes it down, so the templates work on one and the same copy.
 */
import { html, render, type TemplateResult } from "lit-html";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import "../../ui/controls/tab-bar.ts";
import { isModerationList } from "../../core/dataHelpers.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { raf } from "../../core/utils.ts";
import type { ListView } from "../../core/wire.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { getDidFromParams } from "../shared/addresses.ts";
import { keepFeeds } from "../shared/keptFeeds.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { onRecovery } from "../shared/recovery.ts";
import { watchUserScroll } from "../shared/userScroll.ts";
import { peopleTemplate, postsTemplate } from "./contents.ts";
import {
  listHeaderTemplate,
  listMenuButtonTemplate,
  listPinButtonTemplate,
  listSubscriptionButtonTemplate,
} from "./listParts.ts";
import { ListLoader, logFailure } from "./loading.ts";
import { createOwnListActions } from "./ownListActions.ts";

/**
 * The values are compared with the active tab in contentTemplate and serve as keys for the stored
 * offsets, so they have to match the strings used there.
 */
const TABS = [
  { value: "posts", label: "Posts" },
  { value: "people", label: "People" },
];

class ListDetailState extends ReactiveStore {
  $activeTab = new Signal.State("posts");
}

/** One list: who is on it and, unless it serves moderation, what they post. */
export async function listDetailView(call: ScreenCall): Promise<void> {
  const { root, params, context } = call;
  const { auth, dataLayer, identityResolver, interactionHandlers } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  const { listInteractionHandler } = interactionHandlers;
  // The address is built from the DID that the route resolves to, so a route with a handle leads
  // to the same store entries as one with the DID.
  const listUri = `at://${await getDidFromParams(params, identityResolver)}/app.bsky.graph.list/${params.rkey}`;
  const state = new ListDetailState("listDetailView");
  const presence = watchPresence(root);
  // Made after the sign-in check and once the address is known. The page has one loader, shared by
  // the panels, the owner's actions and the show and recovery hooks.
  const loader = new ListLoader(listUri, dataLayer, presence);
  const { handleAddPeople, handleEditList, handleDeleteList } = createOwnListActions({
    call,
    loader,
    presence,
    userScroll: watchUserScroll(root),
  });
  const offsetsByTab = new Map<string, number>();

  /** Below the top each tab keeps its own place. */
  async function handleTabClick(tab: string): Promise<void> {
    const lastTab = untrack(() => state.$activeTab.get());
    // The old tab's position must be stored before the switch, since the new panel may be shorter
    // and the browser then changes scrollY. Pressing the open tab again stores 0 and so returns to
    // its start.
    offsetsByTab.set(lastTab, tab === lastTab ? 0 : window.scrollY);
    state.$activeTab.set(tab);
    // Waits a frame so that the measurements below see the panel that was just made visible.
    await raf();
    const bar = root.querySelector(".list-tabs")?.getBoundingClientRect();
    const contents = root.querySelector(".list-tab-contents")?.getBoundingClientRect();
    const isBelowTop = bar && Math.floor(bar.top) <= 0;
    // While the bar has not reached the top of the window, the header is still in view and the
    // position is left as it is.
    if (!isBelowTop || !contents) return;
    const start = window.scrollY + contents.top - bar.bottom;
    // The larger value wins. If the contents start at 254 and the tab was left at 100, it opens at
    // 254, so its first entry sits right under the bar. One left at 1200 returns to 1200.
    window.scrollTo({ top: Math.max(start, offsetsByTab.get(tab) ?? 0), behavior: "instant" });
  }

  // Compares DIDs, so it needs only the id of the signed-in user and not their loaded profile. A
  // list without a creator belongs to nobody here.
  const isOwnList = (list: ListView) =>
    list.creator !== undefined && list.creator.did === derived.$currentUserDid.get();

  function headerButtonsTemplate(list: ListView): TemplateResult {
    // Preferences that have not loaded yet count as not pinned.
    const isPinned = derived.$preferences.get()?.isFeedPinned(listUri) ?? false;
    const ownActions = {
      onAddPeople: () => handleAddPeople(list),
      onEdit: () => handleEditList(list),
      onDelete: () => handleDeleteList(list),
    };
    return html`${
      isModerationList(list)
        ? listSubscriptionButtonTemplate(list, listInteractionHandler)
        : listPinButtonTemplate(isPinned, () => listInteractionHandler.handlePinList(listUri, !isPinned))
    }
    ${listMenuButtonTemplate(list, isOwnList(list) ? ownActions : null)}`;
  }

  function contentTemplate(list: ListView | null): TemplateResult {
    if (!list) {
      return requestErrorTemplate(requests, `loadList-${listUri}`, "Error loading list") ?? loadingTemplate();
    }
    const isOwn = isOwnList(list);
    const header = listHeaderTemplate(list, { isOwn });
    // A null onAddPeople is how the panels learn that the list is somebody else's; they then leave
    // out the button for adding people.
    const options = { context, loader, onAddPeople: isOwn ? () => handleAddPeople(list) : null };
    // Moderation lists end here, without a tab bar. handleTabClick is thus out of reach for them
    // and no feed is drawn.
    if (isModerationList(list)) {
      return html`${header}<hr class="list-rule" />${peopleTemplate(list, options)}`;
    }
    const activeTab = state.$activeTab.get();
    return html`${header}
      <tab-bar
        class="list-tabs"
        full-width
        data-scroll-lock-sticky
        .tabs=${TABS}
        active-tab=${activeTab}
        @tab-click=${(event: CustomEvent<string>) => void handleTabClick(event.detail)}
      ></tab-bar>
      <div class="list-tab-contents">
        <div ?hidden=${activeTab !== "posts"}>${postsTemplate(options)}</div>
        <div ?hidden=${activeTab !== "people"}>${peopleTemplate(list, options)}</div>
      </div>`;
  }

  keepFeeds(root, dataLayer, dataLayer.dataStore.$feeds, () => [listUri]);
  bindPageTitle(root, () => derived.$lists.get(listUri)?.name);
  // The list is read inside the effect, so its arrival replaces the loading state without further
  // calls. The header's buttons also wait for it.
  pageEffect(root, () => {
    const list = derived.$lists.get(listUri);
    render(
      html`<div id="list-detail-view">
        ${headerTemplate({ rightItemTemplate: list ? () => headerButtonsTemplate(list) : null })}
        <main>${contentTemplate(list)}</main>
      </div>`,
      root,
    );
  });
  // Once the list request has recovered, only the members and posts remain to be fetched, hence
  // loadContents.
  onRecovery(root, requests, `loadList-${listUri}`, () => loader.loadContents());
  // A restored page keeps what the store holds. Any other way of arriving, or a list missing from
  // the store, starts a full load.
  onPageShow(root, ({ action }) => {
    // A list that was deleted has nothing to come back to.
    if (action !== "restore" || !loader.readList()) loader.loadPageData().catch(logFailure);
  });
}
