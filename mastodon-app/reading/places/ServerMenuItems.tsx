import { MenuItem } from "@szhsin/react-menu";
import { clientApi } from "../../core/api/clients.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { msg, t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { navigate } from "../../core/kit/links/router.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { cleanServerName } from "../../core/util/domain.ts";

const QUESTION = msg('Enter a new server e.g. "mastodon.social"', "4CZnNE");

export interface ServerMenuItemsProps {
  /** The server that the page shows */
  instance: string;
  /** The same page on another server */
  toRoute: (server: string) => string;
}

/** Lead to the same page on another server, and back to one's own. */
export function ServerMenuItems({ instance, toRoute }: ServerMenuItemsProps) {
  const { authenticated, instance: currentInstance } = clientApi();

  function askForServer() {
    const answer = prompt(t(QUESTION));
    if (!answer?.trim()) return;
    const server = cleanServerName(answer);
    if (server.includes(".")) navigate(toRoute(server));
    else alert(t("Invalid server"));
  }

  return (
    <>
      <MenuItem onClick={askForServer}>
        <Icon icon="bus" /> <span>{t("Go to another server…")}</span>
      </MenuItem>
      {authenticated && currentInstance !== instance && (
        <MenuLink to={toRoute(currentInstance)}>
          <Icon icon="bus" />{" "}
          <small class="menu-double-lines">
            <RichText
              text="Go to my server (<0>{currentInstance}</0>)"
              values={{ currentInstance }}
              components={[<b key="0" />]}
            />
          </small>
        </MenuLink>
      )}
    </>
  );
}
