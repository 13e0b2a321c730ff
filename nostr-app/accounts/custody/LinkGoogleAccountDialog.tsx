import { getPublicKey } from "nostr-tools/pure";
import { useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { CustodyAccount } from "../../services/custody/custodyApi.ts";
import type { GoogleToken } from "../../services/custody/googleToken.ts";
import { type CustodyLogin, keyCustodyService } from "../../services/custody/keyCustodyService.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import { localStorageService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { FormStatus } from "../forms/FormStatus.tsx";
import { AdvancedOptionsSection } from "./AdvancedOptionsSection.tsx";
import { Callout } from "./Callout.tsx";
import { CentralServerInput } from "./CentralServerInput.tsx";
import { KeyCustodyHowItWorks } from "./KeyCustodyHowItWorks.tsx";
import { OperatorListEditor } from "./OperatorListEditor.tsx";
import { switchToRemoteSigner } from "./switchToRemoteSigner.ts";
import { useCustodyOptions } from "./useCustodyOptions.ts";
import { useCustodyRun } from "./useCustodyRun.ts";
import { useOpeningKey } from "./useOpeningKey.ts";

const PROGRESS_TEXTS = {
  authenticating: "Waiting for Google sign-in...",
  binding: "Linking your account...",
  loggingIn: "Switching to remote signer...",
};
type Progress = keyof typeof PROGRESS_TEXTS;

type Step =
  | { name: "intro" }
  /** The Google account belongs to another key. */
  | { name: "conflict"; token: GoogleToken; existing: CustodyAccount }
  /** Linked; the private key on this device may go now. */
  | { name: "replace"; login: CustodyLogin }
  | { name: "done"; isSwitched: boolean };

export interface LinkGoogleAccountDialogProps extends AccountPointer {
  open: boolean;
  onClose: () => void;
}

function LinkGoogleAccount({ pubkey, signerType, onClose }: Omit<LinkGoogleAccountDialogProps, "open">) {
  const t = useMessages();
  const nostr = useNostr();
  const { centralOptions, operatorOptions } = useCustodyOptions();
  const { progress, error, run } = useCustodyRun<Progress>();
  const [step, setStep] = useState<Step>({ name: "intro" });
  const { central } = centralOptions;

  async function bind(token: GoogleToken, rebind: boolean): Promise<void> {
    // The current account may have changed while the window was open.
    const secretKey = nostr.getActivePrivkey();
    if (!secretKey || getPublicKey(secretKey) !== pubkey)
      throw new Error(lookupMessage("Private key is not available"));
    const { operators, threshold } = operatorOptions;
    const options = { operators, threshold };
    const login = await keyCustodyService.completeBinding(central, token, secretKey, pubkey, options, {
      rebind,
    });
    setStep({ name: "replace", login });
  }
  const handleSignIn = () =>
    run("authenticating", async (show) => {
      const { token, existing } = await keyCustodyService.authenticateForBinding(central);
      if (existing && existing.pubkey !== pubkey) return setStep({ name: "conflict", token, existing });
      show("binding");
      await bind(token, false);
    });
  const handleSwitch = (login: CustodyLogin) =>
    run("loggingIn", async () => {
      const { secretsSaved } = localStorageService;
      await switchToRemoteSigner({ pubkey, signerType }, login, { ...nostr, secretsSaved });
      setStep({ name: "done", isSwitched: true });
    });

  const status = <FormStatus progress={progress ? t(PROGRESS_TEXTS[progress]) : undefined} error={error} />;
  switch (step.name) {
    case "intro":
      return (
        <AccountForm
          title={t("Link Google account")}
          intro={t("Link a Google account so you can sign in to this account with Google.")}
          onSubmit={() => !progress && central.trim() && handleSignIn()}
          actions={
            !progress && (
              <Button type="submit" disabled={!central.trim()}>
                {t(error ? "Try again" : "Continue with Google")}
              </Button>
            )
          }
        >
          <KeyCustodyHowItWorks />
          <AdvancedOptionsSection>
            <CentralServerInput {...centralOptions} disabled={progress !== null} />
            <OperatorListEditor {...operatorOptions} disabled={progress !== null} />
          </AdvancedOptionsSection>
          {status}
        </AccountForm>
      );
    case "conflict":
      return (
        <AccountForm
          title={t("Google account already linked")}
          actions={
            !progress && (
              <>
                <Button variant="secondary" onClick={onClose}>
                  {t("Cancel")}
                </Button>
                <Button onClick={() => run("binding", () => bind(step.token, true))}>
                  {t("Unlink the previous account and link this one")}
                </Button>
              </>
            )
          }
        >
          <Callout
            variant="alert"
            title={t("This Google account is already linked to another account")}
            content={t(
              "It is currently linked to {{email}}. To link it to this account instead, the previous link will be removed. The previous account still exists and remains usable with its private key.",
              { email: step.existing.email ?? "" },
            )}
          />
          {status}
        </AccountForm>
      );
    case "replace":
      return (
        <AccountForm
          title={t("Switch to remote signer login?")}
          intro={t(
            "Your account is now linked. You can switch to signing through the remote signer, or keep signing locally with your private key.",
          )}
          actions={
            !progress && (
              <>
                <Button variant="secondary" onClick={() => setStep({ name: "done", isSwitched: false })}>
                  {t("Keep signing locally")}
                </Button>
                <Button onClick={() => handleSwitch(step.login)}>{t("Switch to remote signer")}</Button>
              </>
            )
          }
        >
          {status}
        </AccountForm>
      );
    case "done":
      return (
        <AccountForm
          title={t("Google account linked")}
          actions={<Button onClick={onClose}>{t("Done")}</Button>}
        >
          <Callout
            variant="success"
            title={t("What happens next")}
            content={t(
              step.isSwitched
                ? "This account now signs through a secure remote signer, and you can sign in with Google anytime. Your private key is never shared with Google."
                : "You can now sign in to this account with Google. You are still signing locally with your private key, which is never shared with Google.",
            )}
          />
        </AccountForm>
      );
  }
}

/** Lets a Google account sign in to an account whose key lies on this device. */
export function LinkGoogleAccountDialog({ open, ...props }: LinkGoogleAccountDialogProps) {
  return <LinkGoogleAccount key={useOpeningKey(open, props.pubkey)} {...props} />;
}
