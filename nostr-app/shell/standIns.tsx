import type { ReactNode } from "react";
import { type FollowList, FollowListContext } from "../providers/contexts/FollowListContext.ts";
import { type Translation, TranslationContext } from "../providers/contexts/TranslationContext.ts";
import { type UserTrust, UserTrustContext } from "../providers/contexts/UserTrustContext.ts";

/**
 * The places of providers and widgets that this client doesn't have. Whoever builds one imports it where its stand-in is
 * imported now, and deletes the line here.
 */

const Provider = ({ children }: { children: ReactNode }) => children;
const Widget = () => null;

/** Everybody may be heard. */
const USER_TRUST: UserTrust = {
  minTrustScore: 0,
  minTrustScoreMap: {},
  getMinTrustScore: () => 0,
  updateMinTrustScore: () => {},
  isUserTrusted: () => true,
  isSpammer: async () => false,
  meetsMinTrustScore: async () => true,
  pickRecommendedPubkeys: () => [],
};

const FOLLOW_LIST: FollowList = {
  followingSet: new Set(),
  follow: async () => {},
  unfollow: async () => {},
};

/** Everything stays in the language it was written in. */
const TRANSLATION: Translation = {
  config: { service: "corvane" },
  updateConfig: () => {},
  getAccount: async () => undefined,
  regenerateApiKey: async () => undefined,
  translateText: async (text) => text,
  translateEvent: async () => undefined,
  translatedEventIdSet: new Set(),
  getTranslatedEvent: () => null,
  showOriginalEvent: () => {},
};

// Of the whole client (AppRoot.tsx)
export const DraftBoxProvider = Provider;
export const TranslationProvider = ({ children }: { children: ReactNode }) => (
  <TranslationContext value={TRANSLATION}>{children}</TranslationContext>
);
export const FollowListProvider = ({ children }: { children: ReactNode }) => (
  <FollowListContext value={FOLLOW_LIST}>{children}</FollowListContext>
);
export const UserTrustProvider = ({ children }: { children: ReactNode }) => (
  <UserTrustContext value={USER_TRUST}>{children}</UserTrustContext>
);
export const EmojiPackProvider = Provider;
export const PinnedUsersProvider = Provider;
export const MediaUploadServiceProvider = Provider;
export const KeySyncRequestDialog = Widget;
export const EmojiDetailDialog = (_: { emoji: { shortcode: string; url: string } }) => null;

// Inside the page manager (navigation/PageManager.tsx)
export const DraftsPanel = Widget;
export const DraftEditorHost = Widget;

// In sidebar, bottom bar and account panel
export const PostEditor = (_: { open: boolean; setOpen: (isOpen: boolean) => void }) => null;
export const Nip05 = (_: { pubkey: string }) => null;
