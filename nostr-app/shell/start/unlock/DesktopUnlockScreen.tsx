import { type FormEvent, useState } from "react";
import { createRoot } from "react-dom/client";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { DesktopSecurity } from "../../../services/desktop/desktopBridge.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import "./DesktopUnlockScreen.css";

const MIN_PASSWORD_LENGTH = 4;

interface DesktopUnlockScreenProps {
  /** No password has been chosen yet. */
  needsSetup: boolean;
  security: DesktopSecurity;
  onDone: () => void;
}

/** Read once: the settings can't be changed meanwhile. Pure black follows the device here. */
function useUnlockScreenDarkMode(): boolean {
  const [isDark] = useState(() => {
    const setting = localStorage.getItem("themeSetting");
    if (setting === "dark" || setting === "light") return setting === "dark";
    return window.matchMedia("(prefers-color-scheme: dark)").matches;
  });
  return isDark;
}

export function DesktopUnlockScreen(props: DesktopUnlockScreenProps) {
  const isDark = useUnlockScreenDarkMode();
  const [isResetting, setIsResetting] = useState(false);
  return (
    <div className={`unlock-screen theme ${isDark ? "dark" : "light"}`}>
      {isResetting ? (
        <ResetForm {...props} onCancel={() => setIsResetting(false)} />
      ) : (
        <PasswordForm {...props} onForgotten={() => setIsResetting(true)} />
      )}
    </div>
  );
}

interface PasswordFormProps extends DesktopUnlockScreenProps {
  onForgotten: () => void;
}

function PasswordForm({ needsSetup, security, onDone, onForgotten }: PasswordFormProps) {
  const t = useMessages();
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const [error, setError] = useState("");
  const [isBusy, setIsBusy] = useState(false);

  async function setUp() {
    if (password.length < MIN_PASSWORD_LENGTH) return setError(t("Password must be at least 4 characters"));
    if (password !== confirmation) return setError(t("Passwords do not match"));
    setIsBusy(true);
    try {
      await security.setupPassword(password);
      onDone();
    } catch (failure) {
      console.error("[unlock] failed to set password:", failure);
      setIsBusy(false);
    }
  }

  async function unlock() {
    setIsBusy(true);
    try {
      if (await security.unlock(password)) return onDone();
      setError(t("Incorrect password"));
    } catch (failure) {
      console.error("[unlock] failed to unlock:", failure);
    }
    setIsBusy(false);
  }

  async function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (isBusy) return;
    setError("");
    await (needsSetup ? setUp() : unlock());
  }

  return (
    <form className="unlock-card" onSubmit={handleSubmit}>
      <h1>{needsSetup ? t("Create password") : t("Unlock Corvane")}</h1>
      <p>{needsSetup ? t("Password storage explanation") : t("No system keychain available")}</p>
      <Input
        type="password"
        aria-label={t("Password")}
        placeholder={t("Password")}
        autoFocus
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      {needsSetup && (
        <Input
          type="password"
          aria-label={t("Confirm password")}
          placeholder={t("Confirm password")}
          value={confirmation}
          onChange={(event) => setConfirmation(event.target.value)}
        />
      )}
      {error && (
        <p className="unlock-error" role="alert">
          {error}
        </p>
      )}
      <Button type="submit" disabled={isBusy || !password}>
        {needsSetup ? t("Create password") : t("Unlock")}
      </Button>
      {!needsSetup && (
        <Button variant="link" disabled={isBusy} onClick={onForgotten}>
          {t("Forgot password?")}
        </Button>
      )}
    </form>
  );
}

interface ResetFormProps extends DesktopUnlockScreenProps {
  onCancel: () => void;
}

function ResetForm({ security, onDone, onCancel }: ResetFormProps) {
  const t = useMessages();
  const [isBusy, setIsBusy] = useState(false);

  async function handleReset() {
    setIsBusy(true);
    try {
      await security.reset();
      onDone();
    } catch (failure) {
      console.error("[unlock] failed to reset:", failure);
      setIsBusy(false);
    }
  }

  return (
    <div className="unlock-card">
      <h1>{t("Reset encrypted data")}</h1>
      <p>{t("Reset encrypted data warning")}</p>
      <Button variant="destructive" disabled={isBusy} onClick={handleReset}>
        {t("Reset encrypted data")}
      </Button>
      <Button variant="outline" disabled={isBusy} onClick={onCancel}>
        {t("Cancel")}
      </Button>
    </div>
  );
}

/** Covers the window until the store is open. Nothing else of the client runs yet. */
export async function showUnlockScreen(needsSetup: boolean, security: DesktopSecurity): Promise<void> {
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await new Promise<void>((onDone) => {
    root.render(<DesktopUnlockScreen needsSetup={needsSetup} security={security} onDone={onDone} />);
  });
  root.unmount();
  place.remove();
}
