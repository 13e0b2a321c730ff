import { Check, Copy } from "lucide-react";
import { useEffect, useId, useState } from "react";
import { useCopied } from "../../../accounts/forms/useCopied.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toast } from "../../../providers/toast.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { getRelayKey } from "../../../services/relays/relayFeatures.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { FormItem } from "../../../ui/controls/FormItem.tsx";
import { Input, Label } from "../../../ui/controls/TextFields.tsx";
import { RelayDialog, type RelayDialogState } from "./RelayDialog.tsx";
import { relayMembershipService } from "./relayMembershipService.ts";

interface RelayInviteCodeDialogProps extends RelayDialogState {
  relayInfo: RelayInfoRecord;
}

/** Shows a code with which somebody else can join the relay: another one each time. */
export function RelayInviteCodeDialog({ relayInfo, ...state }: RelayInviteCodeDialogProps) {
  const t = useMessages();
  return (
    <RelayDialog
      {...state}
      title={t("Get Invite Code")}
      description={t("Share this invite code with others to invite them to join this relay.")}
    >
      <InviteCode relayInfo={relayInfo} />
    </RelayDialog>
  );
}

function InviteCode({ relayInfo }: { relayInfo: RelayInfoRecord }) {
  const { url } = relayInfo;
  const relayKey = getRelayKey(relayInfo);
  const t = useMessages();
  const id = useId();
  const { isCopied, copy } = useCopied();
  /** Null when there is none; nothing until the relay has answered. */
  const [code, setCode] = useState<string | null>();

  useEffect(() => {
    if (!relayKey) return;
    let isShown = true;
    void relayMembershipService.requestInviteCode(url, relayKey).then((found) => {
      if (!isShown) return;
      if (!found) toast.error(t("Failed to get invite code from relay"));
      setCode(found);
    });
    return () => {
      isShown = false;
    };
  }, [url, relayKey, t]);

  async function handleCopy(text: string) {
    if (await copy(text)) toast.success(t("Invite code copied to clipboard"));
  }
  if (code === undefined) return <p role="status">{t("Loading...")}</p>;
  if (!code) return <p>{t("No invite code available from this relay.")}</p>;
  return (
    <FormItem>
      <Label htmlFor={id}>{t("Invite Code")}</Label>
      <div className="relay-invite-code">
        <Input id={id} readOnly value={code} onFocus={({ target }) => target.select()} />
        <Button variant="secondary" size="icon" aria-label={t("Copy")} onClick={() => handleCopy(code)}>
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
        </Button>
      </div>
      <p className="relay-dialog-note">{t("This invite code can be used by others to join the relay.")}</p>
    </FormItem>
  );
}
