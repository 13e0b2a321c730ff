import { Vault, Wallet, Zap } from "lucide-react";
import { type Ref, useEffect, useId, useState } from "react";
import { useZap } from "../../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import type { WalletKit } from "../../../services/lightning/wallet.ts";
import { toDuzero } from "../../../services/links.ts";
import { wallet } from "../../../services/singletons.ts";
import { parseWholeNumber } from "../../../services/util/parseWholeNumber.ts";
import { runWhenIdle } from "../../../services/util/runWhenIdle.ts";
import { Input } from "../../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { Question } from "../../../ui/overlays/Question.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { DefaultZapCommentInput } from "./DefaultZapCommentInput.tsx";
import { LightningAddressRow } from "./LightningAddressRow.tsx";
import { QuickZapSwitch } from "./QuickZapSwitch.tsx";
import { useFieldSavedOnLeaving } from "./useFieldSavedOnLeaving.ts";
import "./WalletPage.css";

interface WalletPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The wallet that pays for zaps, and how much they are by default. */
export function WalletPage(props: WalletPageProps) {
  const t = useMessages();
  const { isWalletConnected } = useZap();
  return (
    <SecondaryPageLayout {...props} title={t("Wallet")}>
      <SettingsPageContainer>
        {isWalletConnected ? (
          <>
            <ConnectionSection />
            <SettingsSection title={t("Zap defaults")}>
              <LightningAddressRow />
              <DefaultZapAmountRow />
              <DefaultZapCommentInput />
              <QuickZapSwitch />
            </SettingsSection>
          </>
        ) : (
          <ConnectSection />
        )}
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

/** Whether the wallet of last time is still being connected. */
function useIsWalletComing(): boolean {
  const [isComing, setIsComing] = useState(wallet.isStored);
  useEffect(() => {
    const look = () => wallet.restore().catch(() => {});
    if (isComing) runWhenIdle(() => void look().then(() => setIsComing(false)));
  }, [isComing]);
  return isComing;
}

/** The kit's dialog closes without a word, in the same moment, on an address that it can't read. */
function tellUnreadable(kit: WalletKit, tell: () => void): void {
  let hasJustBegun = false;
  const endings = [
    kit.onConnecting(() => {
      hasJustBegun = true;
      setTimeout(() => {
        hasJustBegun = false;
      });
    }),
    kit.onModalClosed(() => {
      for (const end of endings) end();
      if (hasJustBegun) tell();
    }),
  ];
}

function ConnectSection() {
  const t = useMessages();
  const isComing = useIsWalletComing();
  const { push } = useSecondaryPage();
  const [isOpening, setIsOpening] = useState(false);

  async function handleConnect() {
    setIsOpening(true);
    try {
      const kit = await wallet.loadKit();
      tellUnreadable(kit, () => toast.error(`${t("Connect wallet")}: ${t("Invalid URL")}`));
      kit.launchModal();
    } catch (error) {
      showFailure(t("Connect wallet"), error);
    } finally {
      setIsOpening(false);
    }
  }
  if (isComing) {
    return (
      <SettingsSection title={t("Connection")}>
        <SettingsRow
          icon={<Wallet aria-hidden />}
          title={t("Connected wallet")}
          trailing={<Spinner />}
          aria-busy
        />
      </SettingsSection>
    );
  }
  return (
    <SettingsSection title={t("Connect wallet")}>
      <SettingsRow
        icon={<Zap aria-hidden />}
        title={t("Connect wallet via NWC")}
        description={t("Use any NWC-compatible Lightning wallet")}
        trailing={isOpening && <Spinner />}
        aria-busy={isOpening}
        chevron
        onClick={isOpening ? undefined : handleConnect}
        clickable
      />
      <SettingsRow
        icon={<Vault aria-hidden />}
        title={t("Start with a Duzero Vault")}
        description={t("Quickly create a custodial Lightning vault")}
        chevron
        onClick={() => push(toDuzero())}
      />
    </SettingsSection>
  );
}

function ConnectionSection() {
  const t = useMessages();
  const { walletInfo } = useZap();
  const [isAsking, setIsAsking] = useState(false);

  async function handleDisconnect() {
    try {
      await wallet.disconnect();
    } catch (error) {
      showFailure(t("Disconnect Wallet"), error);
    }
  }
  return (
    <SettingsSection title={t("Connection")}>
      <SettingsRow
        icon={<Wallet aria-hidden />}
        title={t("Connected wallet")}
        trailing={<span className="wallet-name">{walletInfo?.node.alias}</span>}
      />
      <SettingsRow
        title={t("Disconnect Wallet")}
        destructive
        chevron
        clickable
        onClick={() => setIsAsking(true)}
      />
      <Question
        isOpen={isAsking}
        setOpen={setIsAsking}
        title={t("Are you absolutely sure?")}
        text={t("You will not be able to send zaps to others.")}
        yes={t("Disconnect")}
        onYes={handleDisconnect}
      />
    </SettingsSection>
  );
}

/** The whole number at the beginning of a text; none is 0. Undefined when the text has no such number. */
function readSats(text: string): string | undefined {
  const sats = text === "" ? 0 : parseWholeNumber(text);
  return Number.isSafeInteger(sats) && sats >= 0 ? String(sats) : undefined;
}

function DefaultZapAmountRow() {
  const t = useMessages();
  const id = `default-zap-amount-input${useId()}`;
  const { defaultZapSats, updateDefaultSats } = useZap();
  const save = (text: string) => updateDefaultSats(Number(text));
  const field = useFieldSavedOnLeaving(String(defaultZapSats), save, readSats);
  return (
    <SettingsRow
      title={t("Default zap amount")}
      htmlFor={id}
      control={
        <Input id={id} className="zap-amount-input" inputMode="numeric" autoComplete="off" {...field} />
      }
    />
  );
}
