import { KeyRound, Puzzle, QrCode, UserRound } from "lucide-react";
import type { ReactNode } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { ENABLE_GOOGLE_LOGIN, ENABLE_NPUB_LOGIN } from "../../services/constants/limits.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { GoogleIcon } from "../../ui/drawings/GoogleIcon.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { AccountList } from "../AccountList.tsx";
import { useIsShown } from "../forms/useIsShown.ts";
import { hasSignerExtension } from "../signers/Nip07Signer.ts";
import "./LoginMethodChooser.css";

/** The forms of the login dialog. */
export type LoginPage = "nsec" | "bunker" | "npub" | "signup" | "google";

interface LoginMethodButtonProps {
  label: string;
  icon: ReactNode;
  onClick: () => void;
}

export function LoginMethodButton({ label, icon, onClick }: LoginMethodButtonProps) {
  return (
    <button type="button" className="login-method" onClick={onClick}>
      <span aria-hidden>{icon}</span>
      {label}
    </button>
  );
}

export function SectionLabel({ children, className }: { children: ReactNode; className?: string }) {
  return <h2 className={joinClasses("section-label", className)}>{children}</h2>;
}

interface LoginMethodChooserProps {
  setPage: (page: LoginPage) => void;
  close: () => void;
}

function LoginMethods({ setPage }: Pick<LoginMethodChooserProps, "setPage">) {
  const t = useMessages();
  return (
    <div className="login-methods">
      <LoginMethodButton label={t("Remote signer")} icon={<QrCode />} onClick={() => setPage("bunker")} />
      {ENABLE_GOOGLE_LOGIN && (
        <LoginMethodButton label="Google" icon={<GoogleIcon />} onClick={() => setPage("google")} />
      )}
      <LoginMethodButton label={t("Private Key")} icon={<KeyRound />} onClick={() => setPage("nsec")} />
      {ENABLE_NPUB_LOGIN() && (
        <LoginMethodButton label={t("Public Key")} icon={<UserRound />} onClick={() => setPage("npub")} />
      )}
    </div>
  );
}

/** All ways to log in, and the accounts that are here already. */
export function LoginMethodChooser({ setPage, close }: LoginMethodChooserProps) {
  const t = useMessages();
  const { accounts, nip07Login } = useNostr();
  const isShown = useIsShown();

  function handleExtensionLogin() {
    // The provider has told of a failure.
    nip07Login().then(
      () => isShown() && close(),
      () => {},
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps presses from what the dialog was opened from
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className="login-method-chooser" onClick={(event) => event.stopPropagation()}>
      <SectionLabel>{t("Add an Account")}</SectionLabel>
      {hasSignerExtension() && (
        <>
          <Button className="login-extension" onClick={handleExtensionLogin}>
            <Puzzle />
            {t("Login with Browser Extension")}
          </Button>
          <div className="or-divider">{t("or")}</div>
        </>
      )}
      <LoginMethods setPage={setPage} />
      <p className="login-signup">
        {t("Don't have an account yet?")}{" "}
        <Button variant="link" onClick={() => setPage("signup")}>
          {t("Create New Account")}
        </Button>
      </p>
      {accounts.length > 0 && (
        <section className="login-accounts">
          <SectionLabel>
            {t("Logged in Accounts")} {accounts.length}
          </SectionLabel>
          <AccountList afterSwitch={close} />
        </section>
      )}
    </div>
  );
}
