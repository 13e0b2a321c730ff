/*
 * Builds the profile card and carries out what its buttons ask for. cardTemplate reads the
 * account's current chat, follow and block states and hands the card one callback per action.
 * Simple actions go straight to the profile interaction handler, while chat, unblocking and
 * dialogs pass through the helpers below, which add waiting, presence checks or error toasts. The
 * helpers get the same options object as the template, so they share its page presence and loader.
 */
import type { TemplateResult } from "lit-html";
import { BSKY_LABELER_DID } from "../../core/config.ts";
import { isLabelerProfile } from "../../core/dataHelpers.ts";
import { linkToConvo } from "../../core/navigation.ts";
import { showToast } from "../../core/page/toasts.ts";
import { untrack } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { LabelerView, Profile } from "../../core/wire.ts";
import { createChatErrorToastMessage } from "../../dialogs/chat/newChatService.ts";
import { profileCardTemplate } from "../../ui/people/profileCard.ts";
import type { ScreenCall } from "../../viewContext.ts";
import type { PagePresence } from "../shared/pagePresence.ts";
import { openAddToLists, openProfileEditor } from "./dialogs.ts";
import { logFailure, type ProfileLoader } from "./loading.ts";

/**
 * Milliseconds from a finished unblock to the load that follows.
 */
const UNBLOCK_DELAY_MS = 2000;

/**
 * What a drawing passes in and the click helpers later use. The labeler info is null for an
 * account that has none to show.
 */
interface CardOptions {
  call: ScreenCall;
  presence: PagePresence;
  loader: ProfileLoader;
  isOwnProfile: boolean;
  labelerInfo: LabelerView | null;
  isSubscribed: boolean;
}

/** Who the account is, and what the reader can do with it. */
export function cardTemplate(profile: Profile, options: CardOptions): TemplateResult {
  const { call, isOwnProfile, labelerInfo, isSubscribed } = options;
  const { root, context } = call;
  const { dataLayer, isAuthenticated, identityResolver, pluginService, interactionHandlers } = context;
  const { profileInteractionHandler } = interactionHandlers;
  const { derived } = dataLayer;
  // Taken from the profile, so the signals read below belong to the account that the card shows.
  const { did } = profile;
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
      profileInteractionHandler.handlePostNotificationSubscription(account),
    // The helper deals with its own errors, which is why the promise can be dropped here; the
    // block handler below has no catch of its own and needs one attached.
    onClickChat: (account) => void openChat(account, options),
    onClickFollow: (account, doFollow) => profileInteractionHandler.handleFollow(account, doFollow),
    onClickMute: (account, doMute) => profileInteractionHandler.handleMute(account, doMute),
    onClickBlock: (account, doBlock) => {
      handleBlock(account, doBlock, options).catch(logFailure);
    },
    // Does nothing as long as the labeler info is absent.
    onClickSubscribe: (account, doSubscribe, info) =>
      info && profileInteractionHandler.handleSubscribe(account, doSubscribe, info),
    onClickReport: (account) => profileInteractionHandler.handleReport(account),
    onClickAddToLists: (account) => void openDialog(() => openAddToLists(account, context)),
    onClickEditProfile: () => {
      // Found at click time. The editor checks this element again once its code has loaded, to see
      // whether the page is still there.
      const main = root.querySelector("main");
      if (main) void openDialog(() => openProfileEditor(main, profile, context));
    },
  });
}

/**
 * Opens the chat with an account. When chatting is allowed the conversation is requested anew even
 * if the status names one; otherwise the named one is opened, so an existing chat stays reachable.
 */
async function openChat({ did }: Profile, { call, presence }: CardOptions): Promise<void> {
  const { derived, declarative } = call.context.dataLayer;
  // Untracked, because a click needs the present value and no later updates.
  const status = untrack(() => derived.$profileChatStatus.get(did));
  if (!status?.convo && !status?.canChat) return;
  try {
    // The conversation that the status names may have been left on another device since.
    const convo = status.canChat ? await declarative.ensureConvoForProfile(did) : status.convo;
    // The reader may have left during the request, and must not be moved to the chat then.
    if (convo && presence.isPresent) await call.router.go(linkToConvo(convo.id));
  } catch (error) {
    console.error("[profile] could not open the chat", error);
    showToast(createChatErrorToastMessage(error), { style: "error" });
  }
}

/**
 * Only unblocking has a second half: wait, then load what the block had kept away. A rejected call
 * skips both and reaches the catch in cardTemplate.
 */
async function handleBlock(profile: Profile, doBlock: boolean, { call, loader }: CardOptions): Promise<void> {
  await call.context.interactionHandlers.profileInteractionHandler.handleBlock(profile, doBlock);
  if (doBlock) return;
  await wait(UNBLOCK_DELAY_MS);
  await loader.loadAfterUnblocking();
}

/**
 * Takes a function so that errors thrown at once and rejected promises end in the same toast. It
 * does not rethrow, so callers need no catch.
 */
async function openDialog(open: () => Promise<void>): Promise<void> {
  try {
    await open();
  } catch (error) {
    console.error("[profile] could not open the dialog", error);
    showToast("This could not be opened. Please try again.", { style: "error" });
  }
}
