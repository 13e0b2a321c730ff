/*
 * Draws the row of buttons on a profile. On the reader's own profile that is just the way to the
 * editor; for others it offers zap, message, pin and follow, where zap needs a lightning address
 * and pin needs a reader with a public key. The buttons get no more than the profile's public key
 * and look up the rest themselves.
 */
import { MessageCircle, Star } from "lucide-react";
import { useCanStartDm } from "../../dms/useCanStartDm.ts";
import { FollowButton } from "../../notes/people/FollowButton.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { Profile } from "../../services/events/profile.ts";
import { toDm, toProfileEditor } from "../../services/links.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { ProfileZapButton } from "./ProfileZapButton.tsx";

/** What the reader can do about somebody, or about his own profile. */
export function ProfileActions({ profile: { pubkey, lightningAddress } }: { profile: Profile }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { pubkey: ownPubkey } = useNostr();
  // A reader who isn't logged in has no key to match, so he gets the row for others.
  if (pubkey === ownPubkey) {
    return (
      <div className="profile-actions">
        <Button variant="secondary" onClick={() => push(toProfileEditor())}>
          {t("Edit")}
        </Button>
      </div>
    );
  }
  return (
    <div className="profile-actions">
      {lightningAddress && <ProfileZapButton pubkey={pubkey} />}
      <MessageButton pubkey={pubkey} />
      <PinUserButton pubkey={pubkey} />
      <FollowButton pubkey={pubkey} />
    </div>
  );
}

/**
 * Leads to the direct messages with somebody. Once it is known that none can be started, the title
 * and label give the reason instead.
 */
function MessageButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { canStartDm, isLoading } = useCanStartDm(pubkey);
  // Before the check is done, a `canStartDm` of false disables the button but does not yet count
  // as a refusal, so the reason can't flash up too early.
  const isRefused = !canStartDm && !isLoading;
  const title = t(isRefused ? "This user has not set up NIP-4e DMs" : "Message");
  return (
    // A disabled button tells nothing to a pointer that rests on it.
    <span className="profile-message" title={title} data-refused={isRefused || undefined}>
      <Button
        variant="secondary"
        size="icon"
        className="profile-round-button"
        aria-label={title}
        disabled={!canStartDm}
        onClick={() => push(toDm(pubkey))}
      >
        <MessageCircle aria-hidden />
      </Button>
    </span>
  );
}

/** Puts somebody among the people whom the user follows with special attention, or takes them out. */
function PinUserButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { pubkey: ownPubkey, checkLogin } = useNostr();
  const { isPinned, togglePin } = usePinnedUsers();
  // `useIsRunning` and `runOnce` must get the same string, or the spinner would miss the run. Both
  // keys are in it, so a run for one profile or account doesn't make the button of another look
  // busy.
  const runName = `pin ${ownPubkey} ${pubkey}`;
  const isBusy = useIsRunning(runName);
  // Stays below the hooks, which React needs called in the same order on each render.
  if (!ownPubkey) return null;

  // The label names what a press will do, while `aria-pressed` tells how things stand now.
  const title = t(isPinned(pubkey) ? "Unfollow Special" : "Special Follow");
  return (
    <Button
      variant="secondary"
      size="icon"
      className="profile-round-button profile-pin"
      title={title}
      aria-label={title}
      aria-pressed={isPinned(pubkey)}
      aria-busy={isBusy}
      disabled={isBusy}
      onClick={() => checkLogin(() => runOnce(runName, () => togglePin(pubkey)))}
    >
      {isBusy ? <Spinner /> : <Star aria-hidden />}
    </Button>
  );
}
