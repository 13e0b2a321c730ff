/*
 * Each row joins a person's profile with two separate controls: one switches a mute between public
 * and private, the other, MuteButton, ends or begins it. Both read the shared mute list, so a
 * change made by one shows in the other. When the person is no longer muted, the switch vanishes
 * while the row and MuteButton remain.
 */
import { Eye, Lock } from "lucide-react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { Nip05 } from "../../notes/people/Nip05.tsx";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { MuteButton } from "./MuteButton.tsx";
import "./mutes.css";

/** Somebody muted, and whether others can see that. */
export function MuteListItem({ pubkey }: { pubkey: string }) {
  const { profile } = useFetchProfile(pubkey);
  return (
    <div className="mute-item">
      <UserAvatar userId={pubkey} />
      <div className="mute-item-text">
        <Username userId={pubkey} className="mute-item-name" />
        <Nip05 pubkey={pubkey} />
        {profile?.about && (
          <p className="mute-item-about" dir="auto">
            {profile.about}
          </p>
        )}
      </div>
      <MuteTypeButton pubkey={pubkey} />
      <MuteButton pubkey={pubkey} />
    </div>
  );
}

function MuteTypeButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { pubkey: ownPubkey } = useNostr();
  const { getMuteType, switchToPublicMute, switchToPrivateMute, changing } = useMuteList();
  // The prefix differs from the one in MuteButton, so switching the type spins only this button
  // and muting spins only the other; the shared changing flag still disables both.
  const runName = `mute type ${ownPubkey} ${pubkey}`;
  const isBusy = useIsRunning(runName);
  const type = getMuteType(pubkey);
  // Without a mute there is no type to switch. During its own run the button stays, even if the
  // type is missing for a moment, so the spinner does not flicker away.
  if (!type && !isBusy) return null;

  // The button offers the opposite of the present state: a private mute shows a lock and leads to
  // a public one, a public mute shows an eye and leads to a private one.
  const change = type === "private" ? switchToPublicMute : switchToPrivateMute;
  const title = t(type === "private" ? "Mute user publicly" : "Mute user privately");
  return (
    <Button
      variant="ghost"
      size="icon"
      className="mute-type"
      data-type={type}
      title={title}
      aria-label={title}
      aria-busy={isBusy}
      disabled={isBusy || changing}
      onClick={() => runOnce(runName, () => change(pubkey))}
    >
      {isBusy ? <Spinner /> : type === "private" ? <Lock aria-hidden /> : <Eye aria-hidden />}
    </Button>
  );
}
