import { type FormEvent, useId, useState } from "react";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { FormItem } from "../../../ui/controls/FormItem.tsx";
import { Input, Label } from "../../../ui/controls/TextFields.tsx";
import { DialogFooter } from "../../../ui/overlays/Dialog.tsx";
import { RelayDialog, type RelayDialogState } from "./RelayDialog.tsx";
import { useJoinRequest } from "./useJoinRequest.ts";
import type { RelayMembership } from "./useRelayMembership.ts";

interface RelayJoinDialogProps extends RelayDialogState {
  relayInfo: RelayInfoRecord;
  membership: RelayMembership;
}

/** Takes the code of somebody who belongs to the relay. */
export function RelayJoinDialog({ relayInfo, membership, open, onOpenChange }: RelayJoinDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const id = useId();
  const [code, setCode] = useState("");
  const { join, isSending } = useJoinRequest(relayInfo.url, membership);

  /** A drawer closes at a slip of the finger, and then keeps what was typed. */
  function handleCancel() {
    if (!isSmallScreen) setCode("");
    onOpenChange(false);
  }
  async function handleSubmit(event: FormEvent) {
    event.preventDefault();
    // The code stays where it is until it was accepted.
    if (!(await join(code))) return;
    setCode("");
    onOpenChange(false);
  }
  return (
    <RelayDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t("Request to Join Relay")}
      description={t("Enter the invite code you received from a relay member.")}
    >
      <form className="relay-dialog" onSubmit={handleSubmit}>
        <FormItem>
          <Label htmlFor={id}>{t("Invite Code")}</Label>
          <Input
            id={id}
            required
            value={code}
            placeholder={t("Enter invite code")}
            autoComplete="off"
            autoCapitalize="none"
            spellCheck={false}
            onChange={({ target }) => setCode(target.value)}
          />
          <p className="relay-dialog-note">{t("You can get an invite code from a relay member.")}</p>
        </FormItem>
        <DialogFooter>
          <Button variant="secondary" onClick={handleCancel}>
            {t("Cancel")}
          </Button>
          <Button type="submit" disabled={isSending || code.trim() === ""}>
            {t(isSending ? "Sending..." : "Send Request")}
          </Button>
        </DialogFooter>
      </form>
    </RelayDialog>
  );
}
