/*
 * Draws a menu that reopens the shown account on another server: the one its address names or, for
 * signed-in users who are looking at a different server, their own. Both entries go through
 * switchTo, which looks the account up by name over there, because its id differs from server to
 * server, and then opens the page under the id it found.
 */
import { MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { prepareNavigation } from "../../core/kit/links/router.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { getDomain, parseURL } from "../../core/util/domain.ts";
import { getHandle } from "./accountPosts.ts";

interface AccountMenuProps {
  account: mastodon.v1.Account | undefined;
  instance: string;
}

/** Leads to the same account on its own server, and on the user's. */
export function AccountMenu({ account, instance }: AccountMenuProps) {
  const runs = useLatestRun();
  const { authenticated, instance: currentInstance } = clientApi();
  // Undefined until the account has come or if its address can't be read, which disables the first
  // entry.
  const host = parseURL(account?.url)?.host;

  // The name has to mean the same person on the target server. For the user's own server it
  // therefore comes from getHandle, as a bare "ilse" would be somebody local there.
  async function switchTo(server: string, acct: string) {
    const { accounts } = clientApi({ instance: server }).masto.v1;
    // Prepared before the first wait, while the click is still being handled.
    const openFound = prepareNavigation();
    try {
      const found = await runs.run(async () => accounts.lookup({ acct }));
      // A run that yields nothing ends quietly, with neither a new page nor an alert.
      if (found) openFound(`/${server}/a/${found.id}`);
    } catch {
      alert(t("Unable to fetch account info"));
    }
  }

  return (
    <MoreMenu>
      <MenuItem
        disabled={!account || !host || host === instance}
        onClick={() => account && host && void switchTo(host, account.acct)}
      >
        <Icon icon="transfer" />{" "}
        <small class="menu-double-lines">
          <RichText
            text="Switch to account's server {0}"
            values={[
              host && (
                <span key="host">
                  (<b>{getDomain(account?.url ?? "")}</b>)
                </span>
              ),
            ]}
          />
        </small>
      </MenuItem>
      {authenticated && instance !== currentInstance && (
        <MenuItem
          disabled={!account}
          onClick={() => account && void switchTo(currentInstance, getHandle(account, instance))}
        >
          <Icon icon="transfer" />{" "}
          <small class="menu-double-lines">
            <RichText
              text="Switch to my server (<0>{currentInstance}</0>)"
              values={{ currentInstance }}
              components={[<b key="0" />]}
            />
          </small>
        </MenuItem>
      )}
    </MoreMenu>
  );
}
