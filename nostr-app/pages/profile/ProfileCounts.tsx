/*
 * Shows up to three entries about somebody: followings, relays, and then either the reader's own
 * muted people or those he follows who follow this profile. Own numbers come from state that the
 * providers hold; those of others are fetched by public key. The counts share a convention: a
 * number once it is known, a spinner while it may still come, and false where relays stayed
 * silent, which leaves the label as a plain link.
 */
import type { ReactNode } from "react";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchFollowings } from "../../providers/hooks/useFetchFollowings.ts";
import { useFetchRelayList } from "../../providers/hooks/useFetchRelayList.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toFollowingList, toMuteList, toOthersRelaySettings, toRelaySettings } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { FollowedBy } from "./FollowedBy.tsx";

/** How many people and relays somebody has in the lists, which open with a press. */
export function ProfileCounts({ pubkey }: { pubkey: string }) {
  const { pubkey: ownPubkey } = useNostr();
  // Choosing between whole components keeps their hooks apart, so the own profile doesn't run the
  // fetches meant for others.
  const isOwn = pubkey === ownPubkey;
  return (
    <div className="profile-counts">
      {isOwn ? <OwnFollowingCount pubkey={pubkey} /> : <FollowingCount pubkey={pubkey} />}
      {isOwn ? <OwnRelayCount /> : <RelayCount pubkey={pubkey} />}
      {isOwn ? <MutedCount pubkey={pubkey} /> : <FollowedBy pubkey={pubkey} />}
    </div>
  );
}

function OwnFollowingCount({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { followListEvent, areListsKnown, areOwnRelaysSilent } = useNostr();
  const { followingSet } = useFollowList();
  // A follow list event is proof enough. Without one, `areListsKnown` tells that an empty set is a
  // real zero and not a list still to come.
  const isKnown = followListEvent || areListsKnown;
  // With no event, lists unknown and silent relays this is false, so no number shows; if the
  // relays aren't silent it is a spinner.
  const count = isKnown ? followingSet.size : !areOwnRelaysSilent && <Spinner />;
  return <Count to={toFollowingList(pubkey)} count={count} label={t("Following")} />;
}

function MutedCount({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { mutePubkeySet, listPubkey } = useMuteList();
  // The set can belong to another key than this one, and its size would then be the wrong
  // person's.
  const count = listPubkey === pubkey ? mutePubkeySet.size : <Spinner />;
  return <Count to={toMuteList()} count={count} label={t("Muted")} />;
}

function FollowingCount({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { followings, isFetching, isSilent } = useFetchFollowings(pubkey);
  // Silence is checked before the length, or a list that no relay could give would read as 0
  // followings.
  const count = isFetching ? <Spinner /> : !isSilent && followings.length;
  return <Count to={toFollowingList(pubkey)} count={count} label={t("Following")} />;
}

function OwnRelayCount() {
  const t = useMessages();
  const { relayList, areListsKnown, areOwnRelaysSilent } = useNostr();
  const relayCount = relayList?.originalRelays.length ?? 0;
  // A missing relay list also counts as 0 above, so a zero passes only when the lists are known; 3
  // relays show as 3 either way.
  const count = relayCount > 0 || areListsKnown ? relayCount : !areOwnRelaysSilent && <Spinner />;
  return <Count to={toRelaySettings("mailbox")} count={count} label={t("Relays")} />;
}

function RelayCount({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { relayList, isFetching, isSilent } = useFetchRelayList(pubkey);
  const count = isFetching ? <Spinner /> : !isSilent && relayList.originalRelays.length;
  return <Count to={toOthersRelaySettings(pubkey)} count={count} label={t("Relays")} />;
}

interface CountProps {
  /** The address of the list. */
  to: string;
  /** Nothing when no relay could tell. */
  count: ReactNode;
  label: string;
}

/**
 * Compares with false alone: 0 is falsy too, but it is a real count and must be drawn.
 */
const Count = ({ to, count, label }: CountProps) => (
  <SecondaryPageLink to={to} className="profile-count">
    {count !== false && <b>{count}</b>} {label}
  </SecondaryPageLink>
);
