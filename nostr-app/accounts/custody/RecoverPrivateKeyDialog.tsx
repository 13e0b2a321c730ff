import { Check } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { CustodyAccount, CustodyOperator } from "../../services/custody/custodyApi.ts";
import { keyCustodyService } from "../../services/custody/keyCustodyService.ts";
import { hostOfUrl } from "../../services/custody/operators.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { SettingsSection } from "../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { FormStatus } from "../forms/FormStatus.tsx";
import { KeyBackup } from "../forms/KeyBackup.tsx";
import { Callout } from "./Callout.tsx";
import { useCustodyRun } from "./useCustodyRun.ts";
import { useOpeningKey } from "./useOpeningKey.ts";

export interface RecoverPrivateKeyDialogProps {
  open: boolean;
  central: string;
  pubkey: string;
}

interface ShardCollectionProps {
  account: CustodyAccount;
  onRecovered: (nsec: string) => void;
}

/** One sign-in with each operator, until enough shards are there. */
function ShardCollection({ account, onRecovered }: ShardCollectionProps) {
  const t = useMessages();
  /** By operator. */
  const [shards, setShards] = useState<ReadonlyMap<string, string>>(new Map());
  /** The address of the operator that is asked is what is being done. */
  const { progress, error, run } = useCustodyRun<string>();

  const handleRecover = (operator: CustodyOperator) =>
    run(operator.url, async () => {
      const shard = await keyCustodyService.recoverShard(operator);
      const collected = new Map(shards).set(operator.url, shard);
      setShards(collected);
      if (collected.size < account.threshold) return;
      const chosen = [...collected.values()].slice(0, account.threshold);
      onRecovered(keyCustodyService.aggregateNsec(chosen, account.pubkey));
    });
  return (
    <AccountForm
      title={t("Export private key")}
      intro={t("Recovered {{count}} of {{total}} shards", { count: shards.size, total: account.threshold })}
      actions={null}
    >
      <p className="custody-hint">
        {t("Recover one shard at a time. Each step opens a window to sign in with the operator.")}
      </p>
      <SettingsSection>
        {account.operators.map((operator) => (
          <SettingsRow
            key={operator.url}
            title={hostOfUrl(operator.url)}
            control={
              shards.has(operator.url) ? (
                <Check className="recovered-shard" aria-label={t("Done")} />
              ) : (
                <Button
                  size="sm"
                  disabled={progress !== null}
                  aria-busy={progress === operator.url}
                  onClick={() => handleRecover(operator)}
                >
                  {progress === operator.url && <Spinner />}
                  {t(progress === operator.url ? "Recovering..." : "Recover")}
                </Button>
              )
            }
          />
        ))}
      </SettingsSection>
      <FormStatus error={error} />
    </AccountForm>
  );
}

function RecoverPrivateKey({ central, pubkey }: Omit<RecoverPrivateKeyDialogProps, "open">) {
  const t = useMessages();
  const { progress, error, run } = useCustodyRun<"starting">();
  const [account, setAccount] = useState<CustodyAccount>();
  const [nsec, setNsec] = useState("");

  const handleStart = () =>
    run("starting", async () => {
      const recovered = await keyCustodyService.recoverNsecInDesktop(central, pubkey);
      if (recovered) setNsec(recovered);
      else setAccount((await keyCustodyService.startRecovery(central, pubkey)).account);
    });
  if (nsec) {
    return (
      <AccountForm title={t("Your Private Key")} actions={null}>
        <Callout
          variant="alert"
          title={t("Keep your private key safe")}
          content={t(
            "Anyone with this key has full control of your account. Store it somewhere secure and never share it.",
          )}
        />
        <KeyBackup nsec={nsec} />
      </AccountForm>
    );
  }
  if (account) return <ShardCollection account={account} onRecovered={setNsec} />;
  return (
    <AccountForm
      title={t("Export private key")}
      intro={t("Recover your private key by collecting shards from the operators.")}
      onSubmit={() => !progress && handleStart()}
      actions={
        <Button type="submit" disabled={progress !== null}>
          {t("Start recovery")}
        </Button>
      }
    >
      <Callout
        variant="alert"
        title={t("Keep your private key safe")}
        content={t(
          "This reassembles your full private key in this browser. Only continue on a device you trust.",
        )}
      />
      <FormStatus progress={progress ? t("Waiting for Google sign-in...") : undefined} error={error} />
    </AccountForm>
  );
}

/** Gives the owner of a key that operators keep the key itself. */
export function RecoverPrivateKeyDialog({ open, ...props }: RecoverPrivateKeyDialogProps) {
  return <RecoverPrivateKey key={useOpeningKey(open, props.pubkey)} {...props} />;
}
