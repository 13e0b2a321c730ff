/*
 * Shows the page of one account, from the name in the address to the drawn tabs. The view settles
 * on a DID, then builds a tab state, a loader and the bindings that live as long as the page. The
 * loader brings data into the data layer, and the drawing effect reads it from there, so an answer
 * reaches the screen without the loader touching any element. The active tab is a signal that both
 * share: a click sets it here, and the loader may set it for a labeler.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../ui/controls/tab-bar.ts";
import { BSKY_LABELER_DID } from "../../core/config.ts";
import {
  doHideAuthorOnUnauthenticated,
  formatHandle,
  getDisplayName,
  isLabelerProfile,
} from "../../core/dataHelpers.ts";
import { arrowLeftIconTemplate } from "../../core/icons.ts";
import { scrollToTop } from "../../core/page/heldPlace.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import type { LabelerView, Profile } from "../../core/wire.ts";
import { isBlockingOrBlocked } from "../../ui/people/followButton.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { composeButtonTemplate } from "../shared/composeButton.ts";
import { keepFeeds } from "../shared/keptFeeds.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { onRecovery } from "../shared/recovery.ts";
import { cardTemplate } from "./card.ts";
import { logFailure, ProfileLoader } from "./loading.ts";
import {
  isMissingProfile,
  profileErrorTemplate,
  profileSkeletonTemplate,
  signInRequiredTemplate,
  unknownHandleTemplate,
} from "./states.ts";
import { markWhenStuck } from "./stuckTabs.ts";
import { tabContentTemplate } from "./tabContents.ts";
import { getProfileTabs, isAuthorFeed, type ProfileTab } from "./tabs.ts";

/**
 * Made anew for each page, so a page begins with its posts until the loader or a click says
 * otherwise.
 */
class ProfileState extends ReactiveStore {
  $activeTab = new Signal.State<ProfileTab>("posts");
}

/**
 * Without a name in the address it is the reader's own page, which needs a session first. A DID is
 * used unchanged, and anything else is resolved as a handle, where null means that nobody has it.
 */
async function getProfileDid({ params, context }: ScreenCall): Promise<string | null> {
  const { handleOrDid } = params;
  if (!handleOrDid) {
    await context.auth.requireAuth();
    return (await context.dataLayer.declarative.ensureCurrentUser()).did;
  }
  if (handleOrDid.startsWith("did:")) return handleOrDid;
  return context.identityResolver.resolveHandle(handleOrDid);
}

/**
 * Skeleton, error and profile are all drawn inside this frame, so the back button is there in each
 * of them.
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
  const { dataLayer, isAuthenticated } = context;
  const { derived, requests } = dataLayer;
  // The session is read only once the reader is known to be signed in.
  const isOwnProfile = isAuthenticated && dataLayer.api.session.did === did;
  const reader = { isAuthenticated, isOwnProfile };
  const state = new ProfileState("profileView");
  const loader = new ProfileLoader(did, dataLayer, reader, state.$activeTab);
  const presence = watchPresence(root);
  // Created once per page and not in the template: a new ref callback at each drawing would make
  // lit detach and attach it again, and the watcher would start over.
  const stuckMark = markWhenStuck();

  // The choice is noted first, so that a profile arriving later does not move the reader to the
  // labels. A click on the open tab scrolls up and reads it anew, while another tab is loaded only
  // if nothing of it is stored.
  function handleTabClick(tab: ProfileTab): void {
    loader.hasChosenTab = true;
    if (tab === untrack(() => state.$activeTab.get())) {
      scrollToTop();
      loader.reload(tab).catch(logFailure);
      return;
    }
    state.$activeTab.set(tab);
    loader.loadIfMissing(tab).catch(logFailure);
  }

  function profileTemplate(profile: Profile, labelerInfo: LabelerView | null): TemplateResult {
    if (!isAuthenticated && doHideAuthorOnUnauthenticated(profile)) {
      return signInRequiredTemplate({ onGoBack: () => router.back() });
    }
    // The labeler in BSKY_LABELER_DID counts as subscribed whatever the preferences say. For
    // others, preferences that are not there yet mean no.
    const isSubscribed =
      did === BSKY_LABELER_DID || (derived.$preferences.get()?.isSubscribedToLabeler(did) ?? false);
    const card = cardTemplate(profile, { call, presence, loader, isOwnProfile, labelerInfo, isSubscribed });
    // A block in either direction leaves the card but no tabs. The loader uses the same test
    // before it asks for hidden feeds.
    if (isBlockingOrBlocked(profile)) {
      return html`<div class="profile-container">${card}<p class="feed-end-message">Posts hidden</p></div>`;
    }
    // Every tab keeps its own container, and all but the active one are hidden. With Posts,
    // Replies and Media, three are drawn and two hidden, so a switch only changes which one shows.
    const tabs = getProfileTabs(profile, reader);
    const activeTab = state.$activeTab.get();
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
            ${tabContentTemplate(value, { did, context, loader, labelerInfo, isSubscribed })}
          </div>`,
        )}
      </div>
    </div>`;
  }

  // The order of the checks matters. With a stored profile, a dropped connection leaves the page
  // as it is, but a 400 replaces it with the reason; without one, any error is shown.
  function contentTemplate(): TemplateResult {
    const { error } = requests.statusStore.$statuses.get(`loadDetailedProfile-${did}`);
    const profile = derived.$hydratedDetailedProfiles.get(did);
    // What was read before stays, for as long as the account is there.
    if (error && (!profile || isMissingProfile(error))) return profileErrorTemplate(error);
    // A labeler stays a skeleton until its label information is there too. For other accounts that
    // is null from the start and not waited for.
    const isLabeler = profile !== null && isLabelerProfile(profile);
    const labelerInfo = isLabeler ? derived.$labelerInfo.get(did) : null;
    if (!profile || (isLabeler && !labelerInfo)) return profileSkeletonTemplate();
    // Catches what is thrown while the templates are put together, so that one odd profile gives
    // an error page. The rendering itself happens later, in draw, outside this block.
    try {
      return profileTemplate(profile, labelerInfo);
    } catch (failure) {
      console.error("[profile] could not draw the profile", failure);
      return profileErrorTemplate(failure);
    }
  }

  function draw(): void {
    requests.statusStore.follow(`loadLabelerInfo-${did}`, `loadProfileChatStatus-${did}`);
    render(screenTemplate(call, contentTemplate(), composeButtonTemplate(context)), root);
  }

  // The page of the same account under its other name shows the same feeds.
  keepFeeds(root, dataLayer, dataLayer.dataStore.$authorFeeds, () => [`${did}-${state.$activeTab.get()}`]);
  // A click on the navigation entry of the page already open acts like a second click on the tab,
  // but reads only post feeds anew; labels, feeds and lists stay.
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    event.preventDefault();
    scrollToTop();
    const tab = untrack(() => state.$activeTab.get());
    if (isAuthorFeed(tab)) loader.reload(tab).catch(logFailure);
  });
  // There is no title of its own until the profile is known. An empty display name leaves the
  // handle alone, without brackets.
  bindPageTitle(root, () => {
    const profile = derived.$hydratedDetailedProfiles.get(did);
    if (!profile) return null;
    return profile.displayName
      ? `${getDisplayName(profile)} (${formatHandle(profile)})`
      : formatHandle(profile);
  });
  pageEffect(root, draw);
  onRecovery(root, requests, `loadDetailedProfile-${did}`, () => loader.loadMissingParts());
  // While the profile is still being loaded, loadMissingParts returns at once, so showing the page
  // in that time does not ask twice.
  onPageShow(root, () => {
    loader.loadMissingParts().catch(logFailure);
  });
  // Comes last, when the effect and the bindings are in place, and is not waited for: the view is
  // done before the profile has arrived.
  loader.loadPage().catch(logFailure);
}
