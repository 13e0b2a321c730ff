import { LogOut, Ticket } from "lucide-react";
import { useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { createLeaveRequestDraftEvent } from "../../../services/events/actionDrafts.ts";
import { runOnce } from "../../../services/util/singleRuns.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../../ui/controls/foreignPresses.ts";
import { RelayInviteCodeDialog } from "./RelayInviteCodeDialog.tsx";
import { RelayJoinDialog } from "./RelayJoinDialog.tsx";
import { useJoinRequest } from "./useJoinRequest.ts";
import type { RelayMembership } from "./useRelayMembership.ts";
import "./RelayMembership.css";

interface RelayMembershipControlsProps {
  relayInfo: RelayInfoRecord;
  membership: RelayMembership;
}

/** Where one joins a relay that admits members only, leaves it, and invites others. */
export function RelayMembershipControls(props: RelayMembershipControlsProps) {
  const { isSupported, isMember } = props.membership;
  if (!isSupported || isMember === undefined) return null;
  return isMember ? <MemberControls {...props} /> : <JoinControls {...props} />;
}

function JoinControls({ relayInfo, membership }: RelayMembershipControlsProps) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { join, isSending } = useJoinRequest(relayInfo.url, membership);
  const [isAskingForCode, setIsAskingForCode] = useState(false);

  async function handleJoin() {
    // It also tells the relay who asks.
    if (mayBeForeign()) return;
    const isAccepted = await checkLogin(() => join(""));
    if (isAccepted === false) setIsAskingForCode(true);
  }
  return (
    <>
      <Button
        size="lg"
        className="relay-wide-button"
        disabled={isSending}
        aria-busy={isSending}
        onClick={handleJoin}
      >
        {t("Request to Join Relay")}
      </Button>
      <RelayJoinDialog
        relayInfo={relayInfo}
        membership={membership}
        open={isAskingForCode}
        onOpenChange={setIsAskingForCode}
      />
    </>
  );
}

function MemberControls({ relayInfo, membership }: RelayMembershipControlsProps) {
  const t = useMessages();
  const { publish } = useNostr();
  const { url } = relayInfo;
  const [isInviting, setIsInviting] = useState(false);
  const name = `leave ${url}`;
  const isLeaving = useIsRunning(name);

  async function leave() {
    try {
      const request = await publish(createLeaveRequestDraftEvent(), { specifiedRelayUrls: [url] });
      toast.success(t("Leave request sent successfully"));
      membership.setMember(request.pubkey, false);
    } catch (error) {
      console.error("Failed to leave a relay:", error);
      showFailure(t("Failed to send leave request"), error);
    }
  }
  function handleLeave() {
    if (window.confirm(t("Are you sure you want to leave this relay?"))) void runOnce(name, leave);
  }
  return (
    <div className="relay-member-controls">
      <Button variant="secondary" size="lg" disabled={isLeaving} onClick={() => setIsInviting(true)}>
        <Ticket aria-hidden />
        {t("Get Invite Code")}
      </Button>
      <Button variant="secondary" size="lg" disabled={isLeaving} onClick={handleLeave}>
        <LogOut aria-hidden />
        {t("Leave")}
      </Button>
      <RelayInviteCodeDialog relayInfo={relayInfo} open={isInviting} onOpenChange={setIsInviting} />
    </div>
  );
}
