/*
 * Leads a visitor through two steps to a new account. The wizard holds the step, and useNewKey
 * supplies the key and the tick for its backup; both outlast a change of step, so Back returns to
 * the same key. KeyStep lets nobody on without the tick, PasswordStep takes a password or none,
 * and handleComplete then logs in with the key. If that throws, PasswordStep shows the message and
 * the user can try again.
 */
import { Check, LoaderCircle } from "lucide-react";
import { nsecEncode } from "nostr-tools/nip19";
import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Callout } from "../custody/Callout.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { BackupCheck } from "../forms/BackupCheck.tsx";
import { FormStatus } from "../forms/FormStatus.tsx";
import { KeyBackup } from "../forms/KeyBackup.tsx";
import { TextField } from "../forms/TextField.tsx";
import { useIsShown } from "../forms/useIsShown.ts";
import { useNewKey } from "../forms/useNewKey.ts";
import type { LoginFormProps } from "./loginForm.ts";
import "./SignupWizard.css";

/**
 * At step 2, number 1 is done and shows a check mark, while 2 is the current one; at step 1
 * nothing is done. The false of an undone step becomes undefined because React would write it out
 * as data-done="false", which a selector for the bare attribute still matches.
 */
function StepIndicator({ step }: { step: 1 | 2 }) {
  return (
    <ol className="signup-steps" aria-label={`${step} / 2`}>
      {[1, 2].map((number) => (
        <li
          key={number}
          aria-current={number === step ? "step" : undefined}
          data-done={number < step || undefined}
        >
          {number < step ? <Check aria-hidden /> : number}
        </li>
      ))}
    </ol>
  );
}

interface KeyStepProps {
  nsec: string;
  isKept: boolean;
  isAnother: boolean;
  isBackedUp: boolean;
  onGenerate: () => void;
  onBackedUp: (isBackedUp: boolean) => void;
  onBack: () => void;
  onContinue: () => void;
}

/**
 * Uses only the tick and the ways out itself; nsec, isKept, isAnother and onGenerate go on to
 * KeyBackup in the rest object. The tick is checked at the submit as well as at the button, so the
 * step holds however the form is submitted.
 */
function KeyStep({ isBackedUp, onBackedUp, onBack, onContinue, ...backup }: KeyStepProps) {
  const t = useMessages();
  return (
    <AccountForm
      title={t("Create Your Nostr Account")}
      intro={t("Generate your unique private key. This is your digital identity.")}
      onSubmit={() => isBackedUp && onContinue()}
      actions={
        <>
          <Button variant="secondary" onClick={onBack}>
            {t("Back")}
          </Button>
          <Button type="submit" disabled={!isBackedUp}>
            {t("Continue")}
          </Button>
        </>
      }
    >
      <Callout
        variant="alert"
        title={t("Critical: Save Your Private Key")}
        content={t(
          "Your private key IS your account. There is no password recovery. If you lose it, you lose your account forever. Please save it in a secure location.",
        )}
      />
      <KeyBackup {...backup} />
      <BackupCheck isChecked={isBackedUp} onChange={onBackedUp} />
    </AccountForm>
  );
}

interface PasswordStepProps {
  onBack: () => void;
  /**
   * Gets "" when the user wants no password. A rejection is shown in the form, but after success
   * the form stays busy, so the caller has to move on from it.
   */
  onComplete: (password: string) => Promise<void>;
}

function PasswordStep({ onBack, onComplete }: PasswordStepProps) {
  const t = useMessages();
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  // Each update replaces the whole object: becoming busy drops the old error, and an error ends
  // being busy.
  const [status, setStatus] = useState<{ isBusy?: boolean; error?: string }>({});
  // Without a password the confirmation doesn't count, since its field is hidden: "" passes even
  // if "abc" was left there, while "abc" against "ab" doesn't.
  const isReady = !status.isBusy && (password === "" || password === confirmation);

  async function handleSubmit() {
    if (!isReady) return;
    setStatus({ isBusy: true });
    try {
      await onComplete(password);
    } catch (error) {
      // Anything thrown that isn't an Error, or has an empty message, gets the general text.
      setStatus({ error: (error instanceof Error && error.message) || t("Something went wrong") });
    }
  }
  return (
    <AccountForm
      title={t("Secure Your Account")}
      intro={t("Add an extra layer of protection with a password")}
      onSubmit={handleSubmit}
      actions={
        <>
          <Button variant="secondary" disabled={status.isBusy} onClick={onBack}>
            {t("Back")}
          </Button>
          <Button type="submit" disabled={!isReady}>
            {status.isBusy && <LoaderCircle className="form-status-spinner" aria-hidden />}
            {t("Complete Signup")}
          </Button>
        </>
      }
    >
      <Callout
        title={t("Password Protection (Recommended)")}
        content={t(
          "Add a password to encrypt your private key in this browser. This is optional but strongly recommended for better security.",
        )}
      />
      <TextField
        label={t("Password (Optional)")}
        placeholder={t("Create a password (or skip)")}
        isSecret
        autoComplete="new-password"
        value={password}
        onChange={setPassword}
      />
      {password && (
        <TextField
          label={t("Confirm Password")}
          placeholder={t("Enter your password again")}
          isSecret
          autoComplete="new-password"
          value={confirmation}
          onChange={setConfirmation}
          error={confirmation && confirmation !== password ? t("Passwords do not match") : undefined}
        />
      )}
      <FormStatus error={status.error} />
    </AccountForm>
  );
}

/** Makes an account: first a key that its owner keeps, then perhaps a password for this device. */
export function SignupWizard({ back, onLoginSuccess }: LoginFormProps) {
  const { nsecLogin } = useNostr();
  const isShown = useIsShown();
  const [step, setStep] = useState<1 | 2>(1);
  const { newKey, isKept, isBackedUp, setIsBackedUp, generate } = useNewKey();
  // Derived from the current key at each render, so the key on show and the one used for the login
  // can't differ after a new one is generated.
  const nsec = nsecEncode(newKey.secretKey);

  async function handleComplete(password: string) {
    // Failures are left to PasswordStep, which awaits this. An empty password becomes undefined,
    // as in the form for an existing key.
    await nsecLogin(nsec, password || undefined, newKey.madeAtMs);
    // The login may end after the user has left the wizard; reporting success then could close
    // whatever is open by now.
    if (isShown()) onLoginSuccess();
  }
  return (
    <div className="signup-wizard">
      <StepIndicator step={step} />
      {step === 1 ? (
        <KeyStep
          nsec={nsec}
          isKept={isKept}
          isAnother={newKey.isAnother}
          isBackedUp={isBackedUp}
          onGenerate={generate}
          onBackedUp={setIsBackedUp}
          onBack={back}
          onContinue={() => setStep(2)}
        />
      ) : (
        <PasswordStep onBack={() => setStep(1)} onComplete={handleComplete} />
      )}
    </div>
  );
}
