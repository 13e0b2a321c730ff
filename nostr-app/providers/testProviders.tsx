import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useMemo, useState } from "react";
import {
  MediaAutoLoadPolicy,
  NsfwDisplayPolicy,
  ProfilePictureAutoLoadPolicy,
} from "../services/constants/policies.ts";
import { type ContentPolicy, ContentPolicyContext } from "./contexts/ContentPolicyContext.ts";
import { DeletedEventContext } from "./contexts/DeletedEventContext.ts";
import { type MuteList, MuteListContext } from "./contexts/MuteListContext.ts";
import { NostrContext, type NostrValue } from "./contexts/NostrContext.ts";
import { type UserTrust, UserTrustContext } from "./contexts/UserTrustContext.ts";
import { FollowListProvider } from "./follow/FollowListProvider.tsx";
import { TranslationProvider } from "./translation/TranslationProvider.tsx";

const doNothing = () => {};
const doNothingLater = async () => {};

const CONTENT_POLICY: ContentPolicy = {
  autoplay: false,
  setAutoplay: doNothing,
  videoLoop: false,
  setVideoLoop: doNothing,
  nsfwDisplayPolicy: NsfwDisplayPolicy.SHOW,
  setNsfwDisplayPolicy: doNothing,
  hideContentMentioningMutedUsers: false,
  setHideContentMentioningMutedUsers: doNothing,
  mediaAutoLoadPolicy: MediaAutoLoadPolicy.ALWAYS,
  setMediaAutoLoadPolicy: doNothing,
  autoLoadMedia: true,
  profilePictureAutoLoadPolicy: ProfilePictureAutoLoadPolicy.ALWAYS,
  setProfilePictureAutoLoadPolicy: doNothing,
  autoLoadProfilePicture: true,
  faviconUrlTemplate: "",
  setFaviconUrlTemplate: doNothing,
  mutedWords: [],
  setMutedWords: doNothing,
};

export const MUTE_LIST: MuteList = {
  mutePubkeySet: new Set(),
  listPubkey: null,
  changing: false,
  getMutePubkeys: () => [],
  getMuteType: () => null,
  mutePubkeyPublicly: doNothingLater,
  mutePubkeyPrivately: doNothingLater,
  unmutePubkey: doNothingLater,
  switchToPublicMute: doNothingLater,
  switchToPrivateMute: doNothingLater,
};

const USER_TRUST: UserTrust = {
  minTrustScore: 0,
  minTrustScoreMap: {},
  getMinTrustScore: () => 0,
  updateMinTrustScore: doNothing,
  isUserTrusted: () => true,
  isSpammer: async () => false,
  meetsMinTrustScore: async () => true,
  pickRecommendedPubkeys: () => [],
};

async function refuse(): Promise<never> {
  throw new Error("Not in this test");
}

/** Nobody is logged in, and nothing can be published, unless a test says otherwise. */
export function createNostrValue(changes: Partial<NostrValue> = {}): NostrValue {
  return {
    isInitialized: true,
    pubkey: null,
    account: null,
    accounts: [],
    signer: null,
    nsec: null,
    ncryptsec: null,
    profile: null,
    profileEvent: null,
    relayList: null,
    followListEvent: null,
    muteListEvent: null,
    bookmarkListEvent: null,
    favoriteRelaysEvent: null,
    userEmojiListEvent: null,
    pinListEvent: null,
    pinnedUsersEvent: null,
    areListsKnown: false,
    areOwnRelaysSilent: false,
    updateRelayListEvent: refuse,
    updateProfileEvent: refuse,
    updateFollowListEvent: refuse,
    updateMuteListEvent: refuse,
    updateBookmarkListEvent: refuse,
    updateFavoriteRelaysEvent: refuse,
    updateUserEmojiListEvent: refuse,
    updatePinListEvent: refuse,
    updatePinnedUsersEvent: refuse,
    updateNotificationsSeenAt: refuse,
    signEvent: refuse,
    publish: refuse,
    attemptDelete: refuse,
    signHttpAuth: refuse,
    nip04Encrypt: refuse,
    nip04Decrypt: refuse,
    nip44Encrypt: refuse,
    nip44Decrypt: refuse,
    hasEncryptionKey: () => false,
    getEncryptionKeypair: () => null,
    ensureEncryptionKey: refuse,
    nsecLogin: refuse,
    ncryptsecLogin: refuse,
    nip07Login: refuse,
    bunkerLogin: refuse,
    nostrConnectionLogin: refuse,
    npubLogin: refuse,
    switchAccount: refuse,
    removeAccount: refuse,
    getSignerForAccount: async () => null,
    getActivePrivkey: () => null,
    startLogin: doNothing,
    checkLogin: async () => undefined,
    followAccount: () => () => true,
    keepAccount: () => {},
    ...changes,
  };
}

/** What a test can do while something is drawn. */
interface TestPage {
  deleteEvent: (event: NostrEvent) => void;
  logIn: (nostr: Partial<NostrValue>) => void;
}

function TestProviders({ page, trust, children }: { page: TestPage; trust: UserTrust; children: ReactNode }) {
  const [nostr, setNostr] = useState(createNostrValue);
  const [deletedIds, setDeletedIds] = useState<string[]>([]);
  const isEventDeleted = useMemo(
    () =>
      ({ id }: NostrEvent) =>
        deletedIds.includes(id),
    [deletedIds],
  );
  page.deleteEvent = ({ id }) => setDeletedIds((ids) => [...ids, id]);
  page.logIn = (changes) => setNostr(createNostrValue(changes));
  return (
    <DeletedEventContext value={{ addDeletedEvent: page.deleteEvent, isEventDeleted }}>
      <NostrContext value={nostr}>
        <ContentPolicyContext value={CONTENT_POLICY}>
          <MuteListContext value={MUTE_LIST}>
            <UserTrustContext value={trust}>
              <TranslationProvider>
                <FollowListProvider>{children}</FollowListProvider>
              </TranslationProvider>
            </UserTrustContext>
          </MuteListContext>
        </ContentPolicyContext>
      </NostrContext>
    </DeletedEventContext>
  );
}

/** Stands in for the providers of a page, for tests of what is drawn inside them. */
export function createTestProviders(userTrust: Partial<UserTrust> = {}) {
  const page: TestPage = { deleteEvent: doNothing, logIn: doNothing };
  const trust = { ...USER_TRUST, ...userTrust };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <TestProviders page={page} trust={trust}>
      {children}
    </TestProviders>
  );
  return { page, wrapper };
}
