import { BadgeCheck, ExternalLink } from "lucide-react";
import { type ReactNode, type Ref, useState, useSyncExternalStore } from "react";
import { CopyChip } from "../../../accounts/people/CopyChip.tsx";
import { changeOwnProfile } from "../../../providers/changeOwnProfile.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import {
  DUZERO_BASE_URL,
  DUZERO_CREATE_ACCOUNT_URL,
  DUZERO_GET_TOKEN_URL,
} from "../../../services/constants/urls.ts";
import { wallet } from "../../../services/singletons.ts";
import { getErrorMessages } from "../../../services/util/getErrorMessages.ts";
import { openCenteredPopup } from "../../../services/util/openCenteredPopup.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { addVaultAddress, exchangeVaultCode } from "./vaultExchange.ts";
import "./DuzeroPage.css";

const VAULT_HOST = new URL(DUZERO_BASE_URL).host;
/** How long a new try has to wait. */
const PAUSE_MS = 5000;

interface DuzeroPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** Connects a vault that an outside service keeps for the user. */
export function DuzeroPage(props: DuzeroPageProps) {
  const t = useMessages();
  const { lightningAddress } = useSyncExternalStore(wallet.listen, wallet.get);
  /** Stays on view also when the wallet is disconnected meanwhile. */
  const [vaultAddress, setVaultAddress] = useState<string>();
  const isVault = lightningAddress?.split("@")[1] === VAULT_HOST;
  if (isVault && lightningAddress !== vaultAddress) setVaultAddress(lightningAddress);
  return (
    <SecondaryPageLayout {...props} title={t("Duzero Vault")}>
      {vaultAddress ? <ConnectedVault address={vaultAddress} /> : <VaultSteps />}
    </SecondaryPageLayout>
  );
}

function ConnectedVault({ address }: { address: string }) {
  const t = useMessages();
  return (
    <div className="vault-connected">
      <BadgeCheck aria-hidden />
      <h2>{t("Duzero Vault connected!")}</h2>
      <p>{t("You can now use your Duzero Vault to zap your favorite notes and creators.")}</p>
      <p className="vault-address">
        {t("Your Lightning Address")}:
        <CopyChip text={address} shownText={address} />
      </p>
    </div>
  );
}

function VaultSteps() {
  const t = useMessages();
  return (
    <ol className="vault-steps">
      <VaultStep number={1} title={t("New to Duzero?")}>
        <Button variant="secondary" asChild>
          <a href={DUZERO_CREATE_ACCOUNT_URL} target="_blank" rel="noreferrer">
            {t("Sign up for Duzero")}
            <ExternalLink aria-hidden />
          </a>
        </Button>
        <p>{t("If you already have a Duzero account, you can skip this step.")}</p>
      </VaultStep>
      <VaultStep number={2} title={t("Get your one-time code")}>
        <Button variant="secondary" onClick={() => openCenteredPopup(DUZERO_GET_TOKEN_URL, "duzero_codes")}>
          {t("Get code")}
          <ExternalLink aria-hidden />
        </Button>
      </VaultStep>
      <VaultStep number={3} title={t("Connect to your Duzero Vault")}>
        <CodeForm />
      </VaultStep>
    </ol>
  );
}

const VaultStep = ({ number, title, children }: { number: number; title: string; children: ReactNode }) => (
  <li>
    <h2>
      {number}. {title}
    </h2>
    {children}
  </li>
);

function CodeForm() {
  const t = useMessages();
  const nostr = useNostr();
  const [code, setCode] = useState("");
  const [isExchanging, setIsExchanging] = useState(false);

  async function updateProfile(address: string) {
    try {
      await changeOwnProfile(nostr, (content) => addVaultAddress(content, address));
    } catch (error) {
      showFailure(t("Failed to update profile with Lightning Address"), error);
    }
  }
  async function handleConnect() {
    if (!code || isExchanging) return;
    setIsExchanging(true);
    const isStillCurrent = nostr.followAccount();
    try {
      // The code works once: what is needed after the exchange must be there before.
      const kit = await wallet.loadKit();
      const { walletUrl, lightningAddress } = await exchangeVaultCode(code, nostr.pubkey);
      if (walletUrl) kit.connectNWC(walletUrl);
      // It is the address of the account whose key was sent.
      if (lightningAddress && isStillCurrent()) void updateProfile(lightningAddress);
      if (!walletUrl) throw new Error(t("Exchange failed"));
    } catch (error) {
      for (const message of getErrorMessages(error)) toast.error(message);
    }
    setTimeout(() => setIsExchanging(false), PAUSE_MS);
  }
  return (
    <form
      className="vault-code"
      onSubmit={(event) => {
        event.preventDefault();
        void handleConnect();
      }}
    >
      <Input
        placeholder={t("Paste your one-time code here")}
        aria-label={t("Paste your one-time code here")}
        autoComplete="one-time-code"
        autoCapitalize="none"
        spellCheck={false}
        value={code}
        onChange={({ target }) => setCode(target.value.trim())}
      />
      <Button type="submit" disabled={!code || isExchanging} aria-busy={isExchanging}>
        {isExchanging && <Spinner />}
        {t("Connect")}
      </Button>
    </form>
  );
}
