import { EyeOff, Link, Zap } from "lucide-react";
import { Metadata } from "nostr-tools/kinds";
import { useEffect, useState } from "react";
import { CopyChip } from "../../accounts/people/CopyChip.tsx";
import { Collapsible } from "../../notes/inline/Collapsible.tsx";
import { ExternalLink } from "../../notes/inline/ExternalLink.tsx";
import { LargeProfileAvatar } from "../../notes/people/LargeProfileAvatar.tsx";
import { Nip05 } from "../../notes/people/Nip05.tsx";
import { NpubChip } from "../../notes/people/NpubChip.tsx";
import { NpubQrCode } from "../../notes/people/NpubQrCode.tsx";
import { ProfileAbout } from "../../notes/people/ProfileAbout.tsx";
import { SilentPaymentBadge, shortenPaymentAddress } from "../../notes/people/SilentPaymentBadge.tsx";
import { TrustScoreBadge } from "../../notes/people/TrustScoreBadge.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchFollowings } from "../../providers/hooks/useFetchFollowings.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { type Profile, parseProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { Badge } from "../../ui/Badge.tsx";
import { SearchInput } from "../../ui/controls/SearchInput.tsx";
import { EmojifiedText } from "../../ui/emoji/EmojifiedText.tsx";
import { NotFound } from "../../ui/NotFound.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { ProfileActions } from "./ProfileActions.tsx";
import { ProfileBanner } from "./ProfileBanner.tsx";
import { ProfileCounts } from "./ProfileCounts.tsx";
import { ProfileFeed } from "./ProfileFeed.tsx";
import "./ProfileView.css";

const SEARCH_DELAY_MS = 1000;
const ABOUT_THRESHOLD_PX = 400;
const ABOUT_CUT_PX = 240;

interface ProfileViewProps {
  /** A public key, npub or nprofile. */
  id: string | undefined;
}

/** Who somebody is, and what they have written. */
export function ProfileView({ id }: ProfileViewProps) {
  const { profile, isFetching } = useFetchProfile(id);
  const { isInitialized } = useNostr();
  // Before the accounts are there nobody knows whose profile is one's own.
  if (!profile && (isFetching || (!id && !isInitialized))) return <ProfileSkeleton />;
  return profile ? <KnownProfile key={profile.pubkey} profile={profile} /> : <NotFound />;
}

const ProfileSkeleton = () => (
  <>
    <div className="profile-banner">
      <Skeleton className="profile-banner-skeleton" />
      <Skeleton className="large-profile-avatar" />
    </div>
    <div className="profile-body">
      <div className="profile-actions" />
      <Skeleton className="profile-line-skeleton" />
      <Skeleton className="profile-line-skeleton" />
    </div>
  </>
);

function KnownProfile({ profile }: { profile: Profile }) {
  const t = useMessages();
  const { pubkey, about, website, emojis } = profile;
  const [text, setText] = useState("");
  const [search, setSearch] = useState("");
  const [found, setFound] = useState<Profile>();
  const isNewer = found !== undefined && (found.created_at ?? 0) > (profile.created_at ?? 0);
  // What is sent to an address that its owner has left is lost. All else on the page stays as it is.
  const payee = isNewer ? found : profile;

  useEffect(() => {
    fireAndForget(() => clientService.forceUpdateRelayListEvent(pubkey));
    fireAndForget(async () => {
      const event = await clientService.findReplaceableEvent(pubkey, Metadata, true);
      if (!event) return;
      setFound(parseProfile(event));
      await clientService.updateProfileEventCache(event);
    });
  }, [pubkey]);
  useEffect(() => {
    const timer = setTimeout(() => setSearch(text.trim()), SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    <>
      <div className="profile-banner">
        <ProfileBanner pubkey={pubkey} banner={profile.banner} />
        <LargeProfileAvatar userId={pubkey} />
      </div>
      <div className="profile-body">
        <ProfileActions profile={payee} />
        <ProfileName profile={profile} />
        <ProfileFacts profile={payee} />
        {about && (
          <Collapsible threshold={ABOUT_THRESHOLD_PX} collapsedHeight={ABOUT_CUT_PX} showLessButton>
            <ProfileAbout key={about} about={about} emojis={emojis} />
          </Collapsible>
        )}
        {website && (
          <span className="profile-fact profile-website">
            <Link aria-hidden />
            <ExternalLink url={website} />
          </span>
        )}
        <ProfileCounts pubkey={pubkey} />
        <SearchInput value={text} onChange={setText} placeholder={t("Search")} />
      </div>
      <ProfileFeed pubkey={pubkey} search={search} />
    </>
  );
}

function ProfileName({ profile: { pubkey, username, emojis } }: { profile: Profile }) {
  const t = useMessages();
  const { pubkey: ownPubkey } = useNostr();
  const { followings } = useFetchFollowings(pubkey);
  const isFollower = ownPubkey !== null && ownPubkey !== pubkey && followings.includes(ownPubkey);
  return (
    <h1 className="profile-name">
      <EmojifiedText text={username} emojis={emojis} className="profile-username" />
      <TrustScoreBadge pubkey={pubkey} />
      {isFollower && <Badge variant="secondary">{t("Follows you")}</Badge>}
    </h1>
  );
}

/** The addresses by which somebody is found, and paid. */
function ProfileFacts({ profile: { pubkey, lightningAddress, sp } }: { profile: Profile }) {
  return (
    <div className="profile-facts">
      <Nip05 pubkey={pubkey} />
      {lightningAddress && (
        <span className="profile-fact profile-lightning">
          <Zap aria-hidden />
          <CopyChip text={lightningAddress} shownText={shortenText(lightningAddress)} />
        </span>
      )}
      {sp && (
        <span className="profile-fact">
          <EyeOff aria-hidden />
          <CopyChip text={sp} shownText={shortenPaymentAddress(sp)} />
          <SilentPaymentBadge sp={sp} />
        </span>
      )}
      <span className="profile-fact">
        <NpubChip pubkey={pubkey} />
        <NpubQrCode pubkey={pubkey} />
      </span>
    </div>
  );
}
