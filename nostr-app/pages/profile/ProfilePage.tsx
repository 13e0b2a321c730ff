import { UserRound } from "lucide-react";
import type { Ref } from "react";
import { ProfileOptions } from "../../notes/people/ProfileOptions.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { ProfileView } from "./ProfileView.tsx";

/** The user's own profile. */
export function PrimaryProfilePage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  return (
    <PrimaryPageLayout
      ref={ref}
      pageName="profile"
      icon={<UserRound aria-hidden />}
      title={t("Profile")}
      displayScrollToTopButton
    >
      <ProfileView id={pubkey ?? undefined} />
    </PrimaryPageLayout>
  );
}

interface ProfilePageProps {
  ref: Ref<PageHandle>;
  index: number;
  id: string;
}

/** Somebody's profile: every name and picture leads here. */
export function ProfilePage({ id, ...props }: ProfilePageProps) {
  const { pubkey } = useNostr();
  const { profile } = useFetchProfile(id);
  const options = profile && profile.pubkey !== pubkey && (
    <ProfileOptions pubkey={profile.pubkey} variant="ghost" size="titlebar-icon" />
  );
  return (
    <SecondaryPageLayout {...props} title={profile?.username} controls={options} displayScrollToTopButton>
      <ProfileView id={id} />
    </SecondaryPageLayout>
  );
}
