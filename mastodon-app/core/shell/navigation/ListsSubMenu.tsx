import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { supportsFeature } from "../../api/features.ts";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { DirectionalSubMenu } from "../../kit/menus/DirectionalSubMenu.tsx";
import { MenuLink } from "../../kit/menus/MenuLink.tsx";
import { getLists } from "../../state/lists.ts";
import { ListsMenuItems } from "../shortcuts/ListsMenuItems.tsx";

export function ListsSubMenu({ menuState }: { menuState?: string }) {
  const isSupported = supportsFeature("@mastodon/lists");
  const [lists, setLists] = useState<mastodon.v1.List[]>([]);

  useEffect(() => {
    if (isSupported && menuState === "open") void getLists().then(setLists);
  }, [isSupported, menuState]);

  if (!isSupported) return null;
  if (lists.length === 0) {
    return (
      <MenuLink to="/l">
        <Icon icon="list" size="l" />
        <span>{t("Lists")}</span>
      </MenuLink>
    );
  }
  return (
    <DirectionalSubMenu
      overflow="auto"
      label={
        <>
          <Icon icon="list" size="l" />
          {t("Lists")}
        </>
      }
    >
      <ListsMenuItems lists={lists} />
    </DirectionalSubMenu>
  );
}
