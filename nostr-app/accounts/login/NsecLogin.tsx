/*
 * Collects a private key and an optional password, and hands both to the provider's nsecLogin by
 * way of useLoginRun. That hook clears the last error, waits for the login and reports success if
 * the form is still shown; a failure comes back as the error at the key field.
 */
import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Callout } from "../custody/Callout.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { TextField } from "../forms/TextField.tsx";
import { LoginButtons } from "./LoginButtons.tsx";
import type { LoginFormProps } from "./loginForm.ts";
import { useLoginRun } from "./useLoginRun.ts";

/** Logs in with a private key, which a password can protect on this device. */
export function NsecLogin({ back, onLoginSuccess }: LoginFormProps) {
  const t = useMessages();
  const { nsecLogin } = useNostr();
  const [key, setKey] = useState("");
  const [password, setPassword] = useState("");
  const { error, setError, run } = useLoginRun(onLoginSuccess);

  // An edit of the key clears the error, which spoke of the text before the edit. A change of the
  // password leaves it standing.
  function handleKeyChange(text: string) {
    setKey(text);
    setError("");
  }
  // With an empty key a submit does nothing. The key is trimmed, so " nsec1abc " is handed on as
  // "nsec1abc"; the password is taken as typed, and "" becomes undefined.
  return (
    <AccountForm
      onSubmit={() => key && run(() => nsecLogin(key.trim(), password || undefined))}
      actions={<LoginButtons back={back} />}
    >
      <Callout
        variant="alert"
        title={t(
          "Using private key login is insecure. It is recommended to use a browser extension for login, such as alby, nostr-keyx or nos2x. If you must use a private key, please set a password for encryption at minimum.",
        )}
      />
      <TextField
        label="nsec or hex"
        placeholder="nsec1.. or hex"
        isSecret
        value={key}
        onChange={handleKeyChange}
        error={error}
      />
      <TextField
        label={t("password")}
        placeholder={t("optional: encrypt nsec")}
        isSecret
        autoComplete="new-password"
        value={password}
        onChange={setPassword}
      />
    </AccountForm>
  );
}
