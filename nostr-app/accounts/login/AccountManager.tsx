import { type ComponentType, useState } from "react";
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
  const [page, setPage] = useState<LoginPage | null>(null);
  if (!page) return <LoginMethodChooser setPage={setPage} close={close} />;
  const Page = PAGES[page];
  return <Page back={() => setPage(null)} onLoginSuccess={close} />;
}
