import { Check, Copy, KeyRound, Link, Unlink } from "lucide-react";
import { type Ref, useState } from "react";
import { DisconnectCentralServerDialog } from "../../../accounts/custody/DisconnectCentralServerDialog.tsx";
import { LinkGoogleAccountDialog } from "../../../accounts/custody/LinkGoogleAccountDialog.tsx";
import { RecoverPrivateKeyDialog } from "../../../accounts/custody/RecoverPrivateKeyDialog.tsx";
import { useCopied } from "../../../accounts/forms/useCopied.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { isKeyCustodyAccount } from "../../../services/custody/custodyAccounts.ts";
import type { AccountPointer } from "../../../services/settings/account.ts";
import { localStorageService } from "../../../services/singletons.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { ResponsiveDialog } from "../../../ui/overlays/ResponsiveDialog.tsx";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import "./AccountSettingsPage.css";

/** A dialog, with the account for which it was opened: its last step may come when another one is current. */
interface Task {
  name: "link" | "export" | "disconnect";
  account: AccountPointer;
  central: string;
}

const TASK_TITLES = {
  link: "Link Google account",
  export: "Export private key",
  disconnect: "Disconnect from central server",
};

interface AccountSettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** Where the current account's private key is, and what can be done with it. */
export function AccountSettingsPage(props: AccountSettingsPageProps) {
  const t = useMessages();
  const { isInitialized, account, nsec, ncryptsec } = useNostr();
  const [task, setTask] = useState<Task>();
  const [isOpen, setIsOpen] = useState(false);

  const stored = account && localStorageService.findAccount(account);
  const central = stored && isKeyCustodyAccount(stored) ? stored.zirarazuruvCentral : undefined;
  const hasKey = nsec !== null || ncryptsec !== null;

  function start(name: Task["name"]) {
    if (!account) return;
    setTask({ name, account, central: central ?? "" });
    setIsOpen(true);
  }
  const keyTexts = {
    title: t("Private key"),
    description: t("Your private key controls your account. Keep it safe and never share it."),
  };
  return (
    <SecondaryPageLayout {...props} title={t("Account")}>
      <SettingsPageContainer>
        {isInitialized && !account && <LoginRequest />}
        {hasKey && (
          <SettingsSection {...keyTexts}>
            {nsec && <CopyKeyRow key={nsec} form="nsec" text={nsec} />}
            {ncryptsec && <CopyKeyRow key={ncryptsec} form="ncryptsec" text={ncryptsec} />}
          </SettingsSection>
        )}
        {account && hasKey && !central && (
          <SettingsSection
            title={t("Link Google account")}
            description={t(
              "Link a Google account so you can sign in to this account with Google. Your private key is never shared with Google.",
            )}
          >
            <SettingsRow
              icon={<Link aria-hidden />}
              title={t("Link Google account")}
              chevron
              onClick={() => start("link")}
            />
          </SettingsSection>
        )}
        {central && (
          <>
            <SettingsSection {...keyTexts}>
              <SettingsRow
                icon={<KeyRound aria-hidden />}
                title={`${t("Export private key")} (nsec)`}
                chevron
                onClick={() => start("export")}
              />
            </SettingsSection>
            <SettingsSection
              title={t("Central server")}
              description={t(
                "Disconnecting unlinks this account from the central server. You can still use the account with your private key.",
              )}
            >
              <SettingsRow
                icon={<Unlink aria-hidden />}
                title={t("Disconnect from central server")}
                destructive
                chevron
                onClick={() => start("disconnect")}
              />
            </SettingsSection>
          </>
        )}
      </SettingsPageContainer>
      {/* Not inside the sections: these go when a dialog has changed the account. */}
      <ResponsiveDialog open={isOpen} onOpenChange={setIsOpen} title={task && t(TASK_TITLES[task.name])}>
        {task && <TaskDialog task={task} isOpen={isOpen} onClose={() => setIsOpen(false)} />}
      </ResponsiveDialog>
    </SecondaryPageLayout>
  );
}

function LoginRequest() {
  const t = useMessages();
  const { startLogin } = useNostr();
  return (
    <div className="account-login">
      <p>{t("You need to login first")}</p>
      <Button size="lg" onClick={startLogin}>
        {t("Login")}
      </Button>
    </div>
  );
}

function TaskDialog({ task, isOpen, onClose }: { task: Task; isOpen: boolean; onClose: () => void }) {
  const { name, account, central } = task;
  if (name === "link") return <LinkGoogleAccountDialog open={isOpen} onClose={onClose} {...account} />;
  if (name === "export")
    return <RecoverPrivateKeyDialog open={isOpen} central={central} pubkey={account.pubkey} />;
  return (
    <DisconnectCentralServerDialog open={isOpen} central={central} account={account} onClose={onClose} />
  );
}

/** The key itself is never on view. */
function CopyKeyRow({ form, text }: { form: "nsec" | "ncryptsec"; text: string }) {
  const t = useMessages();
  const { isCopied, copy } = useCopied();
  return (
    <SettingsRow
      icon={<KeyRound aria-hidden />}
      title={`${t("Copy private key")} (${form})`}
      trailing={isCopied ? <Check role="img" aria-label={t("Copied to Clipboard")} /> : <Copy aria-hidden />}
      onClick={() => copy(text)}
    />
  );
}
