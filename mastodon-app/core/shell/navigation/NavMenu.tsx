import { memo } from "preact/compat";
import { useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { lazyPart } from "../../kit/lazyPart.tsx";
import type { AnchoredMenuProps } from "../../kit/menus/AnchoredMenu.tsx";
import { Avatar } from "../../kit/people/Avatar.tsx";
import { useLongPress } from "../../kit/useLongPress.ts";
import { states } from "../../state/states.ts";
import { getAccounts, getCurrentAccount } from "../../storage/accounts.ts";
import "./NavMenu.css";

const NavMenuList = lazyPart(async () => (await import("./NavMenuList.tsx")).NavMenuList);

const getShownAccount = () => {
  const accounts = getAccounts();
  return { account: getCurrentAccount() ?? accounts[0], isSeveral: accounts.length > 1 };
};

/** At the head of every page: the way to all others, and to the sheets. */
export const NavMenu = memo(function NavMenu(props: Partial<AnchoredMenuProps>) {
  const { settings, shortcuts } = useSnapshot(states);
  const [{ account, isSeveral }] = useState(getShownAccount);
  const [isOpen, setOpen] = useState(false);
  const hasOpened = useRef(false);
  hasOpened.current ||= isOpen;
  const button = useRef<HTMLButtonElement>(null);
  const openAccounts = () => {
    states.showAccounts = true;
  };
  const longPress = useLongPress(openAccounts);

  const isTabBar = settings.shortcutsViewMode === "tab-menu-bar";
  const hasShortcut = (type: string) => shortcuts.some((shortcut) => shortcut?.type === type);
  const hasAvatar = isSeveral && !(isTabBar && hasShortcut("profile"));
  const { info } = account ?? {};

  function handleContextMenu(event: MouseEvent) {
    event.preventDefault();
    openAccounts();
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={["icon-btn nav-menu-button", hasAvatar && "with-avatar", isOpen && "active"]
          .filter(Boolean)
          .join(" ")}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen((now) => !now)}
        onContextMenu={handleContextMenu}
        {...longPress}
      >
        {hasAvatar && <Avatar url={info?.avatarStatic || info?.avatar} size="l" squircle={info?.bot} />}
        <Icon icon="menu" size={hasAvatar ? "s" : "l"} alt={t("Menu")} />
      </button>
      {hasOpened.current && (
        <NavMenuList
          isOpen={isOpen}
          anchorRef={button}
          onClose={() => setOpen(false)}
          {...props}
          accountId={info?.id}
        />
      )}
    </>
  );
});
