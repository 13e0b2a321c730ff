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

const MUTE_LIST: MuteList = {
  mutePubkeySet: new Set(),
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

const NOBODY: NostrValue = { pubkey: null, profile: null };

/** What a test can do while something is drawn. */
interface TestPage {
  deleteEvent: (event: NostrEvent) => void;
  logIn: (nostr: NostrValue) => void;
}

function TestProviders({ page, trust, children }: { page: TestPage; trust: UserTrust; children: ReactNode }) {
  const [nostr, setNostr] = useState(NOBODY);
  const [deletedIds, setDeletedIds] = useState<string[]>([]);
  const isEventDeleted = useMemo(
    () =>
      ({ id }: NostrEvent) =>
        deletedIds.includes(id),
    [deletedIds],
  );
  page.deleteEvent = ({ id }) => setDeletedIds((ids) => [...ids, id]);
  page.logIn = setNostr;
  return (
    <DeletedEventContext value={{ addDeletedEvent: page.deleteEvent, isEventDeleted }}>
      <NostrContext value={nostr}>
        <ContentPolicyContext value={CONTENT_POLICY}>
          <MuteListContext value={MUTE_LIST}>
            <UserTrustContext value={trust}>{children}</UserTrustContext>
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
