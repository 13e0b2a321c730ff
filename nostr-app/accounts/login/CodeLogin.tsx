import { useState } from "react";
import { AccountForm } from "../forms/AccountForm.tsx";
import { TextField, type TextFieldProps } from "../forms/TextField.tsx";
import { LoginButtons } from "./LoginButtons.tsx";
import type { LoginFormProps } from "./loginForm.ts";
import { useLoginRun } from "./useLoginRun.ts";

interface CodeLoginProps extends LoginFormProps, Pick<TextFieldProps, "label" | "placeholder" | "isSecret"> {
  logIn: (code: string) => Promise<unknown>;
}

/** Logs in with one code. */
export function CodeLogin({ back, onLoginSuccess, logIn, ...field }: CodeLoginProps) {
  const [code, setCode] = useState("");
  const { isBusy, error, setError, run } = useLoginRun(onLoginSuccess);

  function handleChange(text: string) {
    setCode(text);
    setError("");
  }
  return (
    <AccountForm
      onSubmit={() => code.trim() && !isBusy && run(() => logIn(code.trim()))}
      actions={<LoginButtons back={back} isBusy={isBusy} />}
    >
      <TextField dir="ltr" {...field} value={code} onChange={handleChange} error={error} />
    </AccountForm>
  );
}
