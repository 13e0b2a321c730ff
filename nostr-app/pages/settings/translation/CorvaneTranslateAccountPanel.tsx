import { Check, Copy, Eye, EyeOff, RotateCcw } from "lucide-react";
import { useState } from "react";
import { TextField } from "../../../accounts/forms/TextField.tsx";
import { useCopied } from "../../../accounts/forms/useCopied.ts";
import { getIntlLanguage } from "../../../i18n/intlLanguage.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { MAKER_API_URL } from "../../../services/constants/urls.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Dialog, DialogContent, DialogFooter, DialogTitle } from "../../../ui/overlays/Dialog.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { useCorvaneTranslateAccount } from "./CorvaneTranslateAccountProvider.tsx";
import { TopUpPanel } from "./TopUpPanel.tsx";

const KEY_COPIED_FOR_MS = 4000;
const SERVICE_URL = new URL("/v1/translation", MAKER_API_URL).href;

/** The current account at the makers' translation service: what is left, the key to it, and how to get more. */
export function CorvaneTranslateAccountPanel() {
  const t = useMessages();
  const { pubkey, startLogin } = useNostr();
  const { account } = useCorvaneTranslateAccount();
  if (!pubkey) {
    return (
      <Button size="lg" className="translation-login" onClick={startLogin}>
        {t("Login")}
      </Button>
    );
  }
  return (
    <>
      <SettingsSection title="Corvane">
        <div className="translation-fields">
          <p className="translation-balance">
            <span>{t("Balance")}</span>
            {/* Whoever has paid must not read that nothing is left while nobody knows. */}
            <b>{account?.balance.toLocaleString(getIntlLanguage()) ?? "…"}</b> {t("characters")}
          </p>
          <ApiKeyField key={pubkey} apiKey={account?.api_key ?? ""} />
          <p className="translation-note">
            {t("corvaneTranslateApiKeyDescription", { serviceUrl: SERVICE_URL })}
          </p>
        </div>
      </SettingsSection>
      <TopUpPanel key={pubkey} pubkey={pubkey} />
    </>
  );
}

/** Hides the key again whenever it is another one. */
function ApiKeyField({ apiKey }: { apiKey: string }) {
  const t = useMessages();
  const { isCopied, copy } = useCopied(KEY_COPIED_FOR_MS);
  const [revealedKey, setRevealedKey] = useState<string>();
  const isRevealed = revealedKey === apiKey;
  const revealLabel = t(isRevealed ? "Hide" : "Show");
  return (
    <div className="translation-key">
      <TextField
        label={t("API key")}
        readOnly
        isSecret={!isRevealed}
        value={apiKey}
        end={
          <Button
            variant="ghost"
            size="icon"
            title={revealLabel}
            aria-label={`${revealLabel}: ${t("API key")}`}
            onClick={() => setRevealedKey(isRevealed ? undefined : apiKey)}
          >
            {isRevealed ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
          </Button>
        }
      />
      <Button
        variant="outline"
        size="icon"
        title={t("Copy to Clipboard")}
        aria-label={t(isCopied ? "Copied to Clipboard" : "Copy to Clipboard")}
        disabled={!apiKey}
        onClick={() => copy(apiKey)}
      >
        {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      </Button>
      <ResetApiKeyButton />
    </div>
  );
}

function ResetApiKeyButton() {
  const t = useMessages();
  const { account, regenerateApiKey } = useCorvaneTranslateAccount();
  const [isOpen, setIsOpen] = useState(false);
  const [isResetting, setIsResetting] = useState(false);

  async function handleReset() {
    if (isResetting || !account) return;
    setIsResetting(true);
    await regenerateApiKey();
    setIsResetting(false);
    setIsOpen(false);
  }
  return (
    <>
      <Button
        variant="outline"
        size="icon"
        title={t("Reset API key")}
        aria-label={t("Reset API key")}
        disabled={!account?.api_key}
        onClick={() => setIsOpen(true)}
      >
        <RotateCcw aria-hidden />
      </Button>
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <DialogContent>
          <DialogTitle>{t("Reset API key")}</DialogTitle>
          <p>{t("Are you sure you want to reset your API key? This action cannot be undone.")}</p>
          <p>
            <b>{t("Warning")}:</b>{" "}
            {t(
              "Your current API key will become invalid immediately, and any applications using it will stop working until you update them with the new key.",
            )}
          </p>
          <DialogFooter>
            <Button variant="outline" disabled={isResetting} onClick={() => setIsOpen(false)}>
              {t("Cancel")}
            </Button>
            <Button
              variant="destructive"
              disabled={isResetting}
              aria-busy={isResetting}
              onClick={handleReset}
            >
              {isResetting && <Spinner />}
              {t("Reset API key")}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>
  );
}
