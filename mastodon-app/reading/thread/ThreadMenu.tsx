import { MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { useEditHistory } from "../../core/kit/editHistory.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { navigate } from "../../core/kit/links/router.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import { getDomain, parseURL } from "../../core/util/domain.ts";
import { postURLToRoute } from "./postAddress.ts";

export interface ThreadMenuProps {
  hero?: StoredStatus;
  /** The server that the thread was read from */
  instance: string;
  isFull: boolean;
  isLoading: boolean;
  hasReplies: boolean;
  onReload: () => void;
  onToggleView: () => void;
  onShowSensitive: () => void;
}

/** What else a thread offers. */
export function ThreadMenu({ hero, instance, isFull, isLoading, hasReplies, ...props }: ThreadMenuProps) {
  const { initEditHistory } = useEditHistory();
  const host = parseURL(hero?.url)?.host;
  const hasHistory = instance === clientApi().instance && !isLoading && Boolean(hero?.editedAt) && hasReplies;

  function handleServerSwitch() {
    const route = postURLToRoute(hero?.url);
    if (route) navigate(route);
    else alert(t("Unable to switch"));
  }

  return (
    <MoreMenu>
      <MenuItem disabled={isLoading} onClick={props.onReload}>
        <Icon icon="refresh" />
        <span>{t("Refresh")}</span>
      </MenuItem>
      <MenuItem className="thread-view-item" onClick={props.onToggleView}>
        <Icon icon={isFull ? "layout5" : "layout4"} />
        <span>{isFull ? t("Switch to Side Peek view") : t("Switch to Full view")}</span>
      </MenuItem>
      <MenuItem onClick={props.onShowSensitive}>
        <Icon icon="eye-open" />
        <span>{t("Show all sensitive content")}</span>
      </MenuItem>
      <MenuDivider />
      <MenuHeader>{t("Experimental")}</MenuHeader>
      <MenuItem disabled={!host || host === instance} onClick={handleServerSwitch}>
        <Icon icon="transfer" />
        <span>
          {host
            ? t("Switch to post's server ({0})", [getDomain(hero?.url ?? "")])
            : t("Switch to post's server")}
        </span>
      </MenuItem>
      <MenuItem disabled={!hasHistory} onClick={() => void initEditHistory?.()}>
        <Icon icon="history" />
        <span>{t("View Edit History Snapshots")}</span>
      </MenuItem>
    </MoreMenu>
  );
}
