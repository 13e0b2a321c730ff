import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { keyCustodyService } from "../../services/custody/keyCustodyService.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { BackupCheck } from "../forms/BackupCheck.tsx";
import { FormStatus } from "../forms/FormStatus.tsx";
import { Callout } from "./Callout.tsx";
import { useCustodyRun } from "./useCustodyRun.ts";
import { useOpeningKey } from "./useOpeningKey.ts";

export interface DisconnectCentralServerDialogProps {
  open: boolean;
  central: string;
  account: AccountPointer;
  onClose: () => void;
}

function DisconnectCentralServer({
  central,
  account,
  onClose,
}: Omit<DisconnectCentralServerDialogProps, "open">) {
  const t = useMessages();
  const { removeAccount } = useNostr();
  const { progress, error, run } = useCustodyRun<"disconnecting">();
  const [isBackedUp, setIsBackedUp] = useState(false);
  const [isDone, setIsDone] = useState(false);

  const handleDisconnect = () =>
    run("disconnecting", async () => {
      await keyCustodyService.disconnectAccount(central, account.pubkey);
      setIsDone(true);
    });
  async function handleDone() {
    await removeAccount(account);
    onClose();
  }
  if (isDone) {
    return (
      <AccountForm
        title={t("Disconnected from central server")}
        actions={<Button onClick={handleDone}>{t("Done")}</Button>}
      >
        <Callout
          title={t("What happens next")}
          content={t(
            "This account is no longer linked to the central server. To keep using it, log in again with your private key (nsec).",
          )}
        />
      </AccountForm>
    );
  }
  return (
    <AccountForm
      title={t("Disconnect from central server")}
      onSubmit={() => isBackedUp && !progress && handleDisconnect()}
      actions={
        <Button type="submit" variant="destructive" disabled={!isBackedUp || progress !== null}>
          {t("Disconnect from central server")}
        </Button>
      }
    >
      <Callout
        variant="alert"
        title={t("Keep your private key safe")}
        content={t(
          'Disconnecting only removes the link between this account and the central server. Your account still exists, and you can keep using it by logging in with your private key (nsec). Before continuing, export and safely save your nsec using the "Export private key" option.',
        )}
      />
      <BackupCheck isChecked={isBackedUp} onChange={setIsBackedUp} isDisabled={progress !== null} />
      <FormStatus progress={progress ? t("Waiting for Google sign-in...") : undefined} error={error} />
    </AccountForm>
  );
}

/** Ends the custody of an account's key. The account stays on this device until the user has read what follows. */
export function DisconnectCentralServerDialog({ open, ...props }: DisconnectCentralServerDialogProps) {
  return <DisconnectCentralServer key={useOpeningKey(open, props.account.pubkey)} {...props} />;
}
