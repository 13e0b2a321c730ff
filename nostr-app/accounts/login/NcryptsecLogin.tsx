import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { CodeLogin } from "./CodeLogin.tsx";
import type { LoginFormProps } from "./loginForm.ts";

/** Logs in with an encrypted key; its password is asked for in a dialog above. */
export function NcryptsecLogin(props: LoginFormProps) {
  const { ncryptsecLogin } = useNostr();
  return (
    <CodeLogin {...props} label="ncryptsec" placeholder="ncryptsec1.." isSecret logIn={ncryptsecLogin} />
  );
}
