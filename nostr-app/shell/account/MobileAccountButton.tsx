/*
 * Shows the user's avatar, or a plain person icon when nobody is logged in, as one button in the
 * titlebar. A press opens the account drawer if there is a public key and starts the login
 * otherwise, while holding starts the login in either case. Whether the drawer is open is state of
 * this component.
 */
import { UserRound } from "lucide-react";
import { useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { usePress } from "../../ui/controls/usePress.ts";
import { AccountMenuDrawer } from "./AccountMenuDrawer.tsx";

/** Opens the account panel, and when held the login dialog with the other accounts. */
export function MobileAccountButton() {
  const t = useMessages();
  const { pubkey, startLogin } = useNostr();
  const [isOpen, setIsOpen] = useState(false);
  const { handlers } = usePress({
    // The key is read at the time of the press, so after logging out the same button leads to the
    // login again.
    onPress: () => (pubkey ? setIsOpen(true) : startLogin()),
    onHold: startLogin,
  });
  return (
    <>
      <Button
        variant="ghost"
        size="titlebar-icon"
        aria-label={t(pubkey ? "Account" : "Login")}
        {...handlers}
        onContextMenu={(event) => event.preventDefault()}
      >
        {pubkey ? <SimpleUserAvatar userId={pubkey} size="small" ignorePolicy /> : <UserRound aria-hidden />}
      </Button>
      <AccountMenuDrawer open={isOpen} setOpen={setIsOpen} />
    </>
  );
}
