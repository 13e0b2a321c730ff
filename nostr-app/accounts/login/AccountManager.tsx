import { type ComponentType, useEffect, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { GoogleSignInFlow } from "../custody/GoogleSignInFlow.tsx";
import { LoginMethodChooser, type LoginPage } from "./LoginMethodChooser.tsx";
import type { LoginFormProps } from "./loginForm.ts";
import { NostrConnectionLogin } from "./NostrConnectionLogin.tsx";
import { NpubLogin } from "./NpubLogin.tsx";
import { PrivateKeyLogin } from "./PrivateKeyLogin.tsx";
import { SignupWizard } from "./SignupWizard.tsx";

const PAGES: Record<LoginPage, ComponentType<LoginFormProps>> = {
  nsec: PrivateKeyLogin,
  bunker: NostrConnectionLogin,
  npub: NpubLogin,
  signup: SignupWizard,
  google: GoogleSignInFlow,
};

/** The ways to log in, and the form of the chosen one. */
export function AccountManager({ close }: { close: () => void }) {
  const { keepAccount } = useNostr();
  const [page, setPage] = useState<LoginPage | null>(null);
  // Who has closed this doesn't want to become somebody else minutes later, in the middle of a post.
  useEffect(() => keepAccount, [keepAccount]);
  if (!page) return <LoginMethodChooser setPage={setPage} close={close} />;
  const Page = PAGES[page];
  return <Page back={() => setPage(null)} onLoginSuccess={close} />;
}
