import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { CodeLogin } from "./CodeLogin.tsx";
import type { LoginFormProps } from "./loginForm.ts";

/** Looks around as somebody, without their key. */
export function NpubLogin(props: LoginFormProps) {
  const { npubLogin } = useNostr();
  return <CodeLogin {...props} placeholder="npub..." logIn={npubLogin} />;
}
