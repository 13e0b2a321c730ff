import { UserRound } from "lucide-react";
import { useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { AccountMenuDrawer } from "./AccountMenuDrawer.tsx";
import { useLongPress } from "./useLongPress.ts";

/** Opens the account panel, and when held the login dialog with the other accounts. */
export function MobileAccountButton() {
  const t = useMessages();
  const { pubkey, startLogin } = useNostr();
  const [isOpen, setIsOpen] = useState(false);
  const handlers = useLongPress(() => (pubkey ? setIsOpen(true) : startLogin()), startLogin);
  return (
    <>
      <Button
        variant="ghost"
        size="titlebar-icon"
        aria-label={t(pubkey ? "Account" : "Login")}
        onContextMenu={(event) => event.preventDefault()}
        {...handlers}
      >
        {pubkey ? <SimpleUserAvatar userId={pubkey} size="small" ignorePolicy /> : <UserRound aria-hidden />}
      </Button>
      <AccountMenuDrawer open={isOpen} setOpen={setIsOpen} />
    </>
  );
}
