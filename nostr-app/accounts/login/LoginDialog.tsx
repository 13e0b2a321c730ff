import { Suspense } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { ResponsiveDialog } from "../../ui/overlays/ResponsiveDialog.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./LoginDialog.css";

const Manager = lazyPage(async () => (await import("./AccountManager.tsx")).AccountManager);

/** The ways to log in. Their code comes with the first press, and says so when it can't. */
export function AccountManager({ close }: { close: () => void }) {
  return (
    <Suspense fallback={<Skeleton className="login-loading" />}>
      <Manager close={close} />
    </Suspense>
  );
}

export interface LoginDialogProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
}

/** Adds an account, or switches to another one. */
export function LoginDialog({ open, setOpen }: LoginDialogProps) {
  const t = useMessages();
  return (
    <ResponsiveDialog open={open} onOpenChange={setOpen} title={t("Login")}>
      <AccountManager close={() => setOpen(false)} />
    </ResponsiveDialog>
  );
}
