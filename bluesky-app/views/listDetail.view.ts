/*
 * Shows one list and lets its owner manage it. Loading runs in sequence: the list record first,
 * then its members and, for lists that are not moderation lists, its posts. The requests are
 * followed by a redraw because pageEffect renders from the signals in derived, all looked up by
 * the same listUri. A flag for whether the user has scrolled is shared between the window
 * listeners and the member dialog, and decides whether the posts may be reloaded. The presence
 * watcher stops work that resumes after the user has left.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import "../components/tab-bar.ts";
import { FEED_PAGE_SIZE } from "../config.ts";
import { isModerationList } from "../dataHelpers.ts";
import { linkToProfile } from "../navigation.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, untrack } from "../signals.ts";
import { headerTemplate } from "../templates/header.ts";
import { requestErrorTemplate } from "../templates/loadError.ts";
import { postFeedTemplate } from "../templates/postFeed.ts";
import { raf, wait } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import type { ListView } from "../wire.ts";
import { openListEditor, openMemberManager } from "./lists/dialogs.ts";
import {
  listHeaderTemplate,
  listMenuButtonTemplate,
  listPinButtonTemplate,
  listSubscriptionButtonTemplate,
} from "./lists/listParts.ts";
import { getDidFromParams } from "./shared/addresses.ts";
import { watchPresence } from "./shared/pagePresence.ts";
import { profileListTemplate } from "./shared/profileList.ts";
import { onRecovery } from "./shared/recovery.ts";

/** The app view may hear of a new list a moment after its creator. */
const RETRY_DELAY_MS = 2000;
/**
 * Counted from the last membership change, since each change restarts the timer. Adding several
 * people in a row therefore costs one feed request.
 */
const FEED_RELOAD_DELAY_MS = 1000;
/**
 * These are signs of the user's own input. A scroll event would not do here, because the scrollTo
 * call in handleTabClick causes one too and would count as reading.
 */
const SCROLL_EVENTS = ["touchmove", "wheel", "keydown"];
const TABS = [
  { value: "posts", label: "Posts" },
  { value: "people", label: "People" },
];
const logFailure = (error: unknown) => console.warn("[list] could not load", error);

/**
 * Posts is the tab shown first. Moderation lists are drawn without tabs, so for them this value is
 * not read.
 */
class ListDetailState extends ReactiveStore {
  $activeTab = new Signal.State("posts");
}

/** One list: who is on it and, unless it serves moderation, what they post. */
export async function listDetailView({ root, router, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, identityResolver, isAuthenticated, pluginService, interactionHandlers } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  const { listInteractionHandler, postInteractionHandler } = interactionHandlers;
  // This address is the key for the whole page: the list, its feed and its members are looked up
  // by it, and the ids of the three requests end with it.
  const listUri = `at://${await getDidFromParams(params, identityResolver)}/app.bsky.graph.list/${params.rkey}`;
  const state = new ListDetailState("listDetailView");
  const presence = watchPresence(root);
  let userHasScrolled = false;
  const offsetsByTab = new Map<string, number>();

  /** Below the top each tab keeps its own place. */
  async function handleTabClick(tab: string): Promise<void> {
    const lastTab = untrack(() => state.$activeTab.get());
    // Leaving People at 1200 px stores 1200 for it. Pressing the tab that is already open stores
    // 0, so the scroll below goes to the start of that tab.
    offsetsByTab.set(lastTab, tab === lastTab ? 0 : window.scrollY);
    state.$activeTab.set(tab);
    // The rectangles must be measured after the newly chosen panel has been drawn, as the two
    // panels can differ greatly in height.
    await raf();
    const bar = root.querySelector(".list-tabs")?.getBoundingClientRect();
    const contents = root.querySelector(".list-tab-contents")?.getBoundingClientRect();
    // Layout can leave the stuck bar at a fraction of a pixel. A top of 0.4 is floored to 0 and
    // still counts as stuck, while 1.2 gives 1 and leaves the scroll position alone.
    const isBelowTop = bar && Math.floor(bar.top) <= 0;
    if (!isBelowTop || !contents) return;
    // The scroll position at which the contents begin right under the bar. With scrollY 1200,
    // contents.top -900 and bar.bottom 46 it is 254. A tab without a stored offset goes to 254,
    // one that was left at 1200 goes back to 1200.
    const start = window.scrollY + contents.top - bar.bottom;
    window.scrollTo({ top: Math.max(start, offsetsByTab.get(tab) ?? 0), behavior: "instant" });
  }

  // Reads the current list without subscribing, so that a caller inside an effect would not rerun
  // when the list changes.
  const readList = () => untrack(() => derived.$lists.get(listUri));
  const loadFeedPage = (options: { reload?: boolean } = {}) =>
    requests.loadNextFeedPage({ type: "list", uri: listUri }, { limit: FEED_PAGE_SIZE + 1, ...options });

  // Rejects only if the contents fail to load; a failed list request is logged here. It is tried
  // once more, and the second call passes mayRetry false, so one page show makes at most two
  // attempts.
  async function loadPageData({ mayRetry = true } = {}): Promise<void> {
    try {
      await requests.loadList(listUri);
    } catch (error) {
      logFailure(error);
      // A list that is not in the store gets no second attempt. contentTemplate then shows the
      // request's error in place of the whole page.
      if (!mayRetry || !readList()) return;
      await wait(RETRY_DELAY_MS);
      // Two seconds have passed, and the user may have gone elsewhere in the meantime.
      if (presence.isPresent) await loadPageData({ mayRetry: false });
      return;
    }
    await loadContents();
  }

  // Expects the list to be in the store already, because its purpose decides whether posts are
  // requested. Without a list only the members are loaded. The null entry counts as settled, and a
  // failure of either request rejects the whole call.
  async function loadContents(): Promise<void> {
    const list = readList();
    await Promise.all([
      requests.loadListMembers(listUri, { reload: true }),
      list && !isModerationList(list) ? loadFeedPage({ reload: true }) : null,
    ]);
  }

  // Opens the member dialog and delays the feed reload until changes pause. With changes at 0 and
  // 600 ms the first timer is dropped and the posts are fetched at 1600 ms.
  function handleAddPeople(list: ListView): void {
    const main = root.querySelector("main");
    if (!main) return;
    let timer: ReturnType<typeof setTimeout> | null = null;
    const reloadFeed = () => {
      // Cleared first, so that onClose can tell a pending reload from one that has already run and
      // does not fetch twice.
      timer = null;
      // Checked again at this point because the user may have begun to scroll after the timer was
      // set. Replacing the feed then would move the posts being read.
      if (!userHasScrolled) loadFeedPage({ reload: true }).catch(logFailure);
    };
    void openMemberManager(main, list, {
      dataLayer,
      onChange: () => {
        if (isModerationList(list) || userHasScrolled) return;
        if (timer !== null) clearTimeout(timer);
        timer = setTimeout(reloadFeed, FEED_RELOAD_DELAY_MS);
      },
      onClose: () => {
        // No timer means that no reload is outstanding, either because nothing changed or because
        // the last change has already been dealt with.
        if (timer === null) return;
        // Nobody else will fetch the posts of those who were added last.
        clearTimeout(timer);
        reloadFeed();
      },
    });
  }

  function handleEditList(list: ListView): void {
    const main = root.querySelector("main");
    if (main) void openListEditor(main, list, dataLayer);
  }

  // Leaves the page only if the handler reports a deletion and the page is still the one shown.
  // Otherwise router.back would take the user away from wherever they went during the request.
  async function handleDeleteList(list: ListView): Promise<void> {
    const isDeleted = await listInteractionHandler.handleDeleteList(list);
    if (!isDeleted || !presence.isPresent) return;
    router.back({ fallbackRoute: list.creator ? linkToProfile(list.creator) : "/" });
  }

  // A list may come without a creator. Testing that first keeps such a list from counting as the
  // user's own, also while the current user is not known.
  const isOwnList = (list: ListView) =>
    list.creator !== undefined && list.creator.did === derived.$currentUser.get()?.did;

  // Which buttons appear depends on ownership and purpose. The pin handler sends the opposite of
  // the state that was drawn, so a click does what the button showed.
  function headerButtonsTemplate(list: ListView): TemplateResult {
    const isPinned = derived.$preferences.get()?.isFeedPinned(listUri) ?? false;
    const ownActions = {
      onAddPeople: () => handleAddPeople(list),
      onEdit: () => handleEditList(list),
      onDelete: () => handleDeleteList(list),
    };
    return html`${listMenuButtonTemplate(list, isOwnList(list) ? ownActions : null)}
    ${
      isModerationList(list)
        ? listSubscriptionButtonTemplate(list, listInteractionHandler)
        : listPinButtonTemplate(isPinned, () => listInteractionHandler.handlePinList(listUri, !isPinned))
    }`;
  }

  function addPeopleTemplate(list: ListView, loaded: readonly unknown[] | undefined): unknown {
    // An undefined value means that nothing has loaded yet and must not be taken for empty. Only a
    // loaded array of length 0 on the user's own list brings up the button.
    if (loaded?.length !== 0 || !isOwnList(list)) return nothing;
    return html`<div class="list-add-people">
      <button type="button" class="rounded-button primary-button" @click=${() => handleAddPeople(list)}
        >Add people to list</button
      >
    </div>`;
  }

  // Items without a value are dropped from the hidden posts by flatMap. While the feed has a
  // cursor more pages may follow, so an empty first page does not yet offer to add people.
  function postsTemplate(list: ListView): TemplateResult {
    const feed = derived.$hydratedFeeds.get(listUri);
    return html`${postFeedTemplate({
      feed,
      currentUser: derived.$currentUser.get(),
      isAuthenticated,
      hiddenPostUris: derived.$showLessInteractions.get(listUri).flatMap(({ item }) => item ?? []),
      postInteractionHandler,
      onLoadMore: () => loadFeedPage(),
      showEndMessage: true,
      failure: requestErrorTemplate(requests, `loadNextFeedPage-${listUri}`, "Error loading posts"),
      pluginService,
    })}
    ${feed?.cursor ? nothing : addPeopleTemplate(list, feed?.feed)}`;
  }

  // For moderation lists rightItemTemplate is passed as null, which leaves out the control beside
  // each account. For other lists the key is absent, so that profileListTemplate uses its own
  // default.
  function peopleTemplate(list: ListView): TemplateResult {
    const page = derived.$listMembers.get(listUri);
    return html`${profileListTemplate(context, {
      profiles: page?.members,
      hasMore: Boolean(page?.cursor),
      onLoadMore: () => requests.loadListMembers(listUri),
      emptyMessage: "This list has no members.",
      failure: requestErrorTemplate(requests, `loadListMembers-${listUri}`, "Error loading people"),
      showEndMessage: true,
      ...(isModerationList(list) ? { rightItemTemplate: null } : {}),
    })}
    ${page?.cursor ? nothing : addPeopleTemplate(list, page?.members)}`;
  }

  // Without a list it shows the request's error or, if there is none, a spinner. With tabs, both
  // panels stay in the page and only the hidden attribute changes, so switching does not build a
  // panel anew.
  function contentTemplate(list: ListView | null): TemplateResult {
    if (!list) {
      return (
        requestErrorTemplate(requests, `loadList-${listUri}`, "Error loading list") ??
        html`<div class="loading" role="status" aria-label="Loading"><div class="spinner"></div></div>`
      );
    }
    const header = listHeaderTemplate(list, { isOwn: isOwnList(list) });
    if (isModerationList(list)) return html`${header}<hr class="list-rule" />${peopleTemplate(list)}`;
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
        <div ?hidden=${activeTab !== "posts"}>${postsTemplate(list)}</div>
        <div ?hidden=${activeTab !== "people"}>${peopleTemplate(list)}</div>
      </div>`;
  }

  bindPageTitle(root, () => derived.$lists.get(listUri)?.name);
  // Signals read while the templates are built become dependencies of this effect. A changed list,
  // feed, member page or active tab is therefore enough to redraw, and the loading code never
  // calls render.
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
  // Takes loadContents and not loadPageData: the list itself has been fetched by then, and what is
  // still missing is its members and posts.
  onRecovery(root, requests, `loadList-${listUri}`, loadContents);
  for (const name of SCROLL_EVENTS) {
    bindToPage(root, window, name, ({ target }: Event) => {
      // Whoever types in a dialog has not moved in the page behind it.
      if (!(target instanceof Element && target.closest("dialog"))) userHasScrolled = true;
    });
  }
  // Each showing starts with a clean scroll flag. Coming back to a page whose list is still in the
  // store makes no new request.
  onPageShow(root, ({ action }) => {
    userHasScrolled = false;
    // A list that was deleted has nothing to come back to.
    if (action !== "restore" || !readList()) loadPageData().catch(logFailure);
  });
}
