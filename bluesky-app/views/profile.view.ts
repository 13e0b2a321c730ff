/*
 * Resolves the address parameter to one DID, then draws that account's profile and keeps it
 * current. A handle that resolves to nothing gets a plain notice; otherwise showProfile wires a
 * loader, the active-tab signal and the page hooks together. The loader fills the data layer, and
 * draw reads its derived values and request statuses to choose between error, skeleton and
 * profile. Clicks go back to the loader or the interaction handlers, so results reach the screen
 * through those shared values and not through return values. The hooks are bound before the first
 * load starts.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import "../components/tab-bar.ts";
import { BSKY_LABELER_DID } from "../config.ts";
import { doHideAuthorOnUnauthenticated, getDisplayName, isLabelerProfile } from "../dataHelpers.ts";
import { linkToConvo } from "../navigation.ts";
import { createChatErrorToastMessage } from "../newChatService.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, untrack } from "../signals.ts";
import { feedGeneratorListItemTemplate, feedsFeedTemplate } from "../templates/feedRows.ts";
import { floatingComposeButtonTemplate } from "../templates/floatingComposeButton.ts";
import { isBlockingOrBlocked } from "../templates/followButton.ts";
import { arrowLeftIconTemplate } from "../templates/icons.ts";
import { labelerSettingsTemplate } from "../templates/labelerSettings.ts";
import { listFeedTemplate } from "../templates/listRows.ts";
import { requestErrorTemplate } from "../templates/loadError.ts";
import { postFeedTemplate } from "../templates/postFeed.ts";
import { profileCardTemplate } from "../templates/profileCard.ts";
import { showToast } from "../toasts.ts";
import { getScrollBehavior, wait } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import type { LabelerView, Profile } from "../wire.ts";
import { openAddToLists, openProfileEditor } from "./profile/dialogs.ts";
import { ProfileLoader } from "./profile/loading.ts";
import {
  isMissingProfile,
  profileErrorTemplate,
  profileSkeletonTemplate,
  signInRequiredTemplate,
  unknownHandleTemplate,
} from "./profile/states.ts";
import { markWhenStuck } from "./profile/stuckTabs.ts";
import { getProfileTabs, isAuthorFeed, type ProfileTab } from "./profile/tabs.ts";
import { watchPresence } from "./shared/pagePresence.ts";
import { onRecovery } from "./shared/recovery.ts";

/**
 * Pause, in milliseconds, between a finished unblock and the load that follows it.
 */
const UNBLOCK_DELAY_MS = 2000;
/**
 * Ends the promise chains that nobody awaits. The reader learns of a failed load from the request
 * status that the templates read, so the console is enough here.
 */
const logFailure = (error: unknown) => console.warn("[profile] could not load", error);

class ProfileState extends ReactiveStore {
  $activeTab = new Signal.State<ProfileTab>("posts");
}

/**
 * Without a parameter the screen means the reader's own account, so sign-in has to finish before
 * the current user is asked for. Null can only come from the handle lookup, and profileView turns
 * it into the unknown-handle notice.
 */
async function getProfileDid({ params, context }: ScreenCall): Promise<string | null> {
  const { handleOrDid } = params;
  if (!handleOrDid) {
    await context.auth.requireAuth();
    return (await context.dataLayer.declarative.ensureCurrentUser()).did;
  }
  // A value such as "did:plc:abc" is used as it stands; one such as "ann.example" goes through the
  // resolver.
  if (handleOrDid.startsWith("did:")) return handleOrDid;
  return context.identityResolver.resolveHandle(handleOrDid);
}

/**
 * The frame shared by the unknown-handle notice and the profile itself, so the back button is
 * there in either case. Without a third argument no compose button is drawn.
 */
const screenTemplate = ({ router }: ScreenCall, content: unknown, composeButton: unknown = nothing) =>
  html`<div id="profile-view">
    <main>
      <button
        type="button"
        class="icon-button floating-back-button"
        aria-label="Back"
        @click=${() => router.back()}
      >${arrowLeftIconTemplate()}</button>
      ${content}
    </main>
    ${composeButton}
  </div>`;

/** One account: who it is, and its posts. */
export async function profileView(call: ScreenCall): Promise<void> {
  const did = await getProfileDid(call);
  if (did === null) {
    pageEffect(call.root, () => render(screenTemplate(call, unknownHandleTemplate()), call.root));
  } else {
    showProfile(call, did);
  }
}

function showProfile(call: ScreenCall, did: string): void {
  const { root, router, layout, context } = call;
  const { dataLayer, isAuthenticated, identityResolver, pluginService, interactionHandlers } = context;
  const { derived, requests, declarative, mutations } = dataLayer;
  // The session is read only behind the isAuthenticated check, so a signed-out reader never gets
  // that far and owns no profile.
  const isOwnProfile = isAuthenticated && dataLayer.api.session.did === did;
  const reader = { isAuthenticated, isOwnProfile };
  const state = new ProfileState("profileView");
  // The loader receives the signal itself, not its present value, so it and the tab bar work on
  // one and the same active tab.
  const loader = new ProfileLoader(did, dataLayer, reader, state.$activeTab);
  const presence = watchPresence(root);
  const stuckMark = markWhenStuck();

  const scrollToTop = () => {
    if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: getScrollBehavior() });
  };
  // A click on the tab already shown scrolls up and reloads it. Any other click switches first and
  // then loads only what is missing, so content fetched earlier shows at once.
  function handleTabClick(tab: ProfileTab): void {
    // Set before the comparison, so a click on the current tab counts as a choice too.
    loader.hasChosenTab = true;
    if (tab === untrack(() => state.$activeTab.get())) {
      scrollToTop();
      loader.reload(tab).catch(logFailure);
      return;
    }
    state.$activeTab.set(tab);
    loader.loadIfMissing(tab).catch(logFailure);
  }

  async function openChat(profile: Profile): Promise<void> {
    // Read at the moment of the click and outside tracking, since a handler has no drawing to
    // repeat.
    const status = untrack(() => derived.$profileChatStatus.get(did));
    // Without a conversation and without leave to start one, the click does nothing and shows no
    // message.
    if (!status?.convo && !status?.canChat) return;
    try {
      // A conversation already named by the status is used directly; only when there is none is
      // one requested.
      const convo = status.convo ?? (await declarative.ensureConvoForProfile(profile.did));
      // The request may outlast the page. Without this check a reader who has moved on would be
      // pulled into the chat.
      if (presence.isPresent) await router.go(linkToConvo(convo.id));
    } catch (error) {
      console.error("[profile] could not open the chat", error);
      showToast(createChatErrorToastMessage(error), { style: "error" });
    }
  }

  // Blocking ends after the handler's call. Unblocking goes on to wait and load, because a blocked
  // profile is drawn without tabs and their content is needed again. If the handler rejects,
  // neither step runs and the error goes to the caller.
  async function handleBlock(profile: Profile, doBlock: boolean): Promise<void> {
    await interactionHandlers.profileInteractionHandler.handleBlock(profile, doBlock);
    if (doBlock) return;
    await wait(UNBLOCK_DELAY_MS);
    await loader.loadAfterUnblocking();
  }

  // Failures end here in a toast, which lets the click handler drop the promise.
  async function updateLabelerSetting(label: string, visibility: string): Promise<void> {
    try {
      await mutations.updateLabelerSetting({ labelerDid: did, label, visibility });
    } catch (error) {
      console.error("Failed to update labeler setting", error);
      showToast("Failed to update labeler setting", { style: "error" });
    }
  }

  // Takes a function and not a promise, so that an error thrown before the first await is caught
  // as well. Nothing is rethrown, so callers may discard the result.
  async function openDialog(open: () => Promise<void>): Promise<void> {
    try {
      await open();
    } catch (error) {
      console.error("[profile] could not open the dialog", error);
      showToast("This could not be opened. Please try again.", { style: "error" });
    }
  }

  // Runs as part of draw: the chat, follow and block states are read here afresh for each drawing,
  // while the callbacks run later, on a click.
  function cardTemplate(profile: Profile, labelerInfo: LabelerView | null, isSubscribed: boolean) {
    return profileCardTemplate({
      profile,
      identityResolver,
      isAuthenticated,
      isCurrentUser: isOwnProfile,
      profileChatStatus: derived.$profileChatStatus.get(did),
      isLabeler: isLabelerProfile(profile),
      showSubscribeButton: did !== BSKY_LABELER_DID,
      labelerInfo,
      isSubscribed,
      activitySubscription: profile.viewer?.activitySubscription,
      pluginService,
      isFollowPending: derived.$isFollowPending.get(did),
      isBlockPending: derived.$isBlockPending.get(did),
      onClickPostNotifications: (account) =>
        interactionHandlers.profileInteractionHandler.handlePostNotificationSubscription(account),
      onClickChat: (account) => void openChat(account),
      onClickFollow: (account, doFollow) =>
        interactionHandlers.profileInteractionHandler.handleFollow(account, doFollow),
      onClickMute: (account, doMute) =>
        interactionHandlers.profileInteractionHandler.handleMute(account, doMute),
      onClickBlock: (account, doBlock) => {
        handleBlock(account, doBlock).catch(logFailure);
      },
      // Without labeler info there is nothing to subscribe to, and the click is dropped.
      onClickSubscribe: (account, doSubscribe, info) =>
        info && interactionHandlers.profileInteractionHandler.handleSubscribe(account, doSubscribe, info),
      onClickReport: (account) => interactionHandlers.profileInteractionHandler.handleReport(account),
      onClickAddToLists: (account) => void openDialog(() => openAddToLists(account, context)),
      onClickEditProfile: () => {
        // Looked up on the click, because the editor uses this element to tell whether the page is
        // still in the document.
        const main = root.querySelector("main");
        if (main) void openDialog(() => openProfileEditor(main, profile, context));
      },
    });
  }

  // Picks the content by tab name. Whatever is neither labeler settings, feeds nor lists is taken
  // for an author feed, whose key joins DID and tab: "did:plc:abc-posts" for the posts tab. The
  // failure keys have to match the names under which the requests record their status.
  function tabContentTemplate(tab: ProfileTab, labelerInfo: LabelerView | null, isSubscribed: boolean) {
    if (tab === "labeler-settings") {
      return labelerSettingsTemplate({
        labelerInfo,
        isSubscribed,
        labelerSettings: derived.$labelerSettings.get(did),
        onClick: (label, visibility) => void updateLabelerSetting(label, visibility),
      });
    }
    if (tab === "feeds") {
      const page = derived.$actorFeeds.get(did);
      return feedsFeedTemplate({
        items: page?.feeds,
        renderItem: (feedGenerator) =>
          feedGeneratorListItemTemplate({
            feedGenerator,
            currentUserDid: derived.$currentUser.get()?.did,
          }),
        emptyMessage: "No custom feeds.",
        failure: requestErrorTemplate(requests, `loadActorFeeds-${did}`, "Error loading feeds"),
        hasMore: Boolean(page?.cursor),
        onLoadMore: () => loader.loadFeeds(),
      });
    }
    if (tab === "lists") {
      const page = derived.$actorLists.get(did);
      return listFeedTemplate({
        lists: page?.lists,
        cursor: page?.cursor,
        onLoadMore: () => loader.loadLists(),
        failure: requestErrorTemplate(requests, `loadActorLists-${did}`, "Error loading lists"),
      });
    }
    return postFeedTemplate({
      feed: derived.$hydratedAuthorFeeds.get(`${did}-${tab}`),
      currentUser: derived.$currentUser.get(),
      isAuthenticated,
      postInteractionHandler: interactionHandlers.postInteractionHandler,
      onLoadMore: () => loader.loadAuthorFeed(tab),
      showEndMessage: true,
      failure: requestErrorTemplate(requests, `loadNextAuthorFeedPage-${did}-${tab}`, "Error loading posts"),
      pluginService,
    });
  }

  // The order of the checks matters: an account hidden from signed-out readers must be turned away
  // before its card is built, and a block must be noticed before any tab content is.
  function profileTemplate(profile: Profile, labelerInfo: LabelerView | null): TemplateResult {
    if (!isAuthenticated && doHideAuthorOnUnauthenticated(profile)) {
      return signInRequiredTemplate({ onGoBack: () => router.back() });
    }
    // The built-in labeler counts as subscribed even before preferences arrive; for any other
    // labeler missing preferences mean false.
    const isSubscribed =
      did === BSKY_LABELER_DID || (derived.$preferences.get()?.isSubscribedToLabeler(did) ?? false);
    const card = cardTemplate(profile, labelerInfo, isSubscribed);
    // The card stays, and with it the block control, so a reader can still unblock from here.
    if (isBlockingOrBlocked(profile)) {
      return html`<div class="profile-container">${card}<p class="feed-end-message">Posts hidden</p></div>`;
    }
    const tabs = getProfileTabs(profile, reader);
    // A tracked read, unlike those in the click handlers: switching tabs has to cause a new
    // drawing.
    const activeTab = state.$activeTab.get();
    // Content is built for every tab on each drawing, and the inactive ones are merely hidden.
    // Their elements therefore stay in the document when the reader switches.
    return html`<div class="profile-container">
      ${card}
      <tab-bar
        class="profile-tabs"
        data-scroll-lock-sticky
        .tabs=${tabs}
        active-tab=${activeTab}
        @tab-click=${(event: CustomEvent<ProfileTab>) => handleTabClick(event.detail)}
        ${stuckMark}
      ></tab-bar>
      <div class="profile-tab-contents">
        ${tabs.map(
          ({ value }) => html`<div class="feed-container" ?hidden=${value !== activeTab}>
            ${tabContentTemplate(value, labelerInfo, isSubscribed)}
          </div>`,
        )}
      </div>
    </div>`;
  }

  // Goes from error to skeleton to profile. With a profile held and a failed refresh, the profile
  // is still drawn, unless the error says that the account is missing.
  function contentTemplate(): TemplateResult {
    const { error } = requests.statusStore.$statuses.get(`loadDetailedProfile-${did}`);
    const profile = derived.$hydratedDetailedProfiles.get(did);
    // What was read before stays, for as long as the account is there.
    if (error && (!profile || isMissingProfile(error))) return profileErrorTemplate(error);
    const isLabeler = profile !== null && isLabelerProfile(profile);
    const labelerInfo = isLabeler ? derived.$labelerInfo.get(did) : null;
    // A labeler waits for its labeler info as well, so the skeleton stays although the profile
    // itself has arrived.
    if (!profile || (isLabeler && !labelerInfo)) return profileSkeletonTemplate();
    try {
      // Nested templates are built while this call runs, so an error in the card or a tab ends in
      // the error screen and the frame with its back button survives.
      return profileTemplate(profile, labelerInfo);
    } catch (failure) {
      console.error("[profile] could not draw the profile", failure);
      return profileErrorTemplate(failure);
    }
  }

  function draw(): void {
    requests.statusStore.follow(`loadLabelerInfo-${did}`, `loadProfileChatStatus-${did}`);
    // No compose button is drawn until the current user is known, and the click handler passes on
    // the user of that drawing.
    const currentUser = derived.$currentUser.get();
    const composeButton = currentUser
      ? floatingComposeButtonTemplate({
          onClick: () => void context.postComposerService?.composePost({ currentUser }),
        })
      : nothing;
    render(screenTemplate(call, contentTemplate(), composeButton), root);
  }

  // Pressing the navigation entry of the page already open scrolls up. Unlike a click on the
  // active tab, it reloads author feeds only, not settings, feeds or lists.
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    event.preventDefault();
    scrollToTop();
    const tab = untrack(() => state.$activeTab.get());
    if (isAuthorFeed(tab)) loader.reload(tab).catch(logFailure);
  });
  bindPageTitle(root, () => {
    const profile = derived.$hydratedDetailedProfiles.get(did);
    if (!profile) return null;
    return profile.displayName ? `${getDisplayName(profile)} (@${profile.handle})` : `@${profile.handle}`;
  });
  pageEffect(root, draw);
  onRecovery(root, requests, `loadDetailedProfile-${did}`, () => loader.loadMissingParts());
  // Coming back to the page fetches only the parts that are missing, not what is already held.
  onPageShow(root, () => {
    loader.loadMissingParts().catch(logFailure);
  });
  // Not awaited: showProfile returns at once and the results arrive through the derived values
  // that draw reads.
  loader.loadPage().catch(logFailure);
}
