import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import { createJoinRequestDraftEvent } from "../../../services/events/actionDrafts.ts";
import { clientService } from "../../../services/singletons.ts";
import { runOnce } from "../../../services/util/singleRuns.ts";
import type { RelayMembership } from "./useRelayMembership.ts";

/** Asks a relay to admit the current account. */
export function useJoinRequest(url: string, { setMember }: Pick<RelayMembership, "setMember">) {
  const t = useMessages();
  const { publish } = useNostr();
  const name = `join ${url}`;
  return {
    isSending: useIsRunning(name),
    /** Whether the relay has accepted it; nothing when another request was on its way already. */
    join: (inviteCode: string): Promise<boolean | undefined> =>
      runOnce(name, async () => {
        try {
          const draft = createJoinRequestDraftEvent(inviteCode);
          const request = await publish(draft, { specifiedRelayUrls: [url] });
          clientService.allowLogins([url]);
          toast.success(t("Join request sent successfully"));
          setMember(request.pubkey, true);
          return true;
        } catch (error) {
          showFailure(t("Failed to send join request"), error);
          return false;
        }
      }),
  };
}
