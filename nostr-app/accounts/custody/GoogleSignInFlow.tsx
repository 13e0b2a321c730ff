import { nsecEncode } from "nostr-tools/nip19";
import { useState } from "react";
import { type NewKey, useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { GoogleToken } from "../../services/custody/googleToken.ts";
import { keyCustodyService } from "../../services/custody/keyCustodyService.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { BackupCheck } from "../forms/BackupCheck.tsx";
import { FormStatus } from "../forms/FormStatus.tsx";
import { KeyBackup } from "../forms/KeyBackup.tsx";
import { useIsShown } from "../forms/useIsShown.ts";
import { forgetNewKey, useNewKey } from "../forms/useNewKey.ts";
import type { LoginFormProps } from "../login/loginForm.ts";
import { AdvancedOptionsSection } from "./AdvancedOptionsSection.tsx";
import { Callout } from "./Callout.tsx";
import { CentralServerInput } from "./CentralServerInput.tsx";
import { KeyCustodyHowItWorks } from "./KeyCustodyHowItWorks.tsx";
import { OperatorListEditor } from "./OperatorListEditor.tsx";
import { useCustodyOptions } from "./useCustodyOptions.ts";
import { useCustodyRun } from "./useCustodyRun.ts";

const PROGRESS_TEXTS = {
  authenticating: "Waiting for Google sign-in...",
  checking: "Checking your account...",
  creating: "Setting up your secure account...",
  loggingIn: "Logging in...",
};
type Progress = keyof typeof PROGRESS_TEXTS;

/** Logs in with a Google account, whose key independent operators keep; who has none gets a new one. */
export function GoogleSignInFlow({ back, onLoginSuccess }: LoginFormProps) {
  const t = useMessages();
  const { bunkerLogin } = useNostr();
  const isShown = useIsShown();
  const { centralOptions, operatorOptions } = useCustodyOptions();
  const { progress, error, run, forgetError } = useCustodyRun<Progress>();
  /** Somebody without an account has signed in. */
  const [token, setToken] = useState<GoogleToken | null>(null);
  const { newKey: offeredKey, isKept, isBackedUp, setIsBackedUp, generate } = useNewKey();
  /** The account is there: another try must neither split its key anew nor offer another one. */
  const [isRegistered, setIsRegistered] = useState(false);
  const { central } = centralOptions;
  const isBusy = progress !== null;

  async function finish(
    signIn: GoogleToken,
    show: (progress: Progress) => void,
    newKey?: NewKey,
  ): Promise<void> {
    const creation =
      newKey && !isRegistered ? { ...operatorOptions, secretKey: newKey.secretKey } : undefined;
    const login = await keyCustodyService.finishLogin(central, signIn, creation, (step) => {
      if (step === "loggingIn") {
        setIsRegistered(true);
        forgetNewKey();
      }
      show(step);
    });
    // Who has closed the dialog doesn't want to become somebody else.
    if (!isShown()) return;
    show("loggingIn");
    await bunkerLogin(login.bunkerUrl, login.central, newKey);
    if (isShown()) onLoginSuccess();
  }
  const handleSignIn = () =>
    run("authenticating", async (show) => {
      const signIn = await keyCustodyService.startLogin(central, show);
      if (signIn.hasAccount) await finish(signIn.token, show);
      else setToken(signIn.token);
    });
  const handleCreate = (signIn: GoogleToken) =>
    run(isRegistered ? "loggingIn" : "creating", (show) => finish(signIn, show, offeredKey));
  function handleBackToSignIn() {
    setToken(null);
    // Another Google account gets another key.
    if (isRegistered) generate();
    setIsRegistered(false);
    forgetError();
  }

  const status = <FormStatus progress={progress ? t(PROGRESS_TEXTS[progress]) : undefined} error={error} />;
  if (!token) {
    return (
      <AccountForm
        title={t("Login with Google")}
        intro={t(
          "Sign in with Google to log in, or to create a new Nostr key automatically if you do not have one yet.",
        )}
        onSubmit={() => !isBusy && central.trim() && handleSignIn()}
        actions={
          <>
            <Button variant="secondary" disabled={isBusy} onClick={back}>
              {t("Back")}
            </Button>
            <Button type="submit" disabled={isBusy || !central.trim()}>
              {t(error ? "Try again" : "Continue with Google")}
            </Button>
          </>
        }
      >
        <KeyCustodyHowItWorks />
        <AdvancedOptionsSection>
          <CentralServerInput {...centralOptions} disabled={isBusy} />
        </AdvancedOptionsSection>
        {status}
      </AccountForm>
    );
  }
  return (
    <AccountForm
      title={t("Create your account")}
      onSubmit={() => !isBusy && isBackedUp && handleCreate(token)}
      actions={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={handleBackToSignIn}>
            {t("Back")}
          </Button>
          <Button type="submit" disabled={isBusy || !isBackedUp}>
            {t(error ? "Try again" : "Create account")}
          </Button>
        </>
      }
    >
      <Callout
        title={t("New account")}
        content={t("No account exists for this Google login yet. A new Nostr key has been created for you.")}
      />
      <Callout
        variant="alert"
        title={t("Critical: Save Your Private Key")}
        content={t(
          "This key is yours to keep. Although you can recover it with Google, save a backup now so you never lose access to your account.",
        )}
      />
      <AdvancedOptionsSection>
        <OperatorListEditor {...operatorOptions} disabled={isBusy || isRegistered} />
      </AdvancedOptionsSection>
      <KeyBackup
        nsec={nsecEncode(offeredKey.secretKey)}
        isKept={isKept}
        isAnother={offeredKey.isAnother}
        isDisabled={isBusy}
        onGenerate={isRegistered ? undefined : generate}
      />
      <BackupCheck isChecked={isBackedUp} onChange={setIsBackedUp} isDisabled={isBusy} />
      {status}
    </AccountForm>
  );
}
