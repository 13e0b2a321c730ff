import { useAutoAnimate } from "@formkit/auto-animate/preact";
import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { useReducer } from "preact/hooks";
import { clientApi } from "../api/clients.ts";
import { forgetAnswers } from "../api/forgetAnswers.ts";
import { RichText } from "../i18n/RichText.tsx";
import { t } from "../i18n/t.ts";
import { niceDateTime } from "../kit/dates/niceDateTime.ts";
import { RelativeTime } from "../kit/dates/RelativeTime.tsx";
import { GuardedRow } from "../kit/GuardedRow.tsx";
import { pulse } from "../kit/haptics.ts";
import { Icon } from "../kit/icons/Icon.tsx";
import { Link } from "../kit/links/Link.tsx";
import { MenuConfirm } from "../kit/menus/MenuConfirm.tsx";
import { ViewportMenu } from "../kit/menus/ViewportMenu.tsx";
import { Avatar } from "../kit/people/Avatar.tsx";
import { NameText } from "../kit/people/NameText.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { revokeAccessToken } from "../login/oauth.ts";
import { dropPushFrom } from "../notifications/push.ts";
import { settle } from "../start/settle.ts";
import { states } from "../state/states.ts";
import {
  type AccountRecord,
  deleteCurrentAccountID,
  getAccounts,
  isCurrentAccount,
  isStandalone,
  saveAccounts,
} from "../storage/accounts.ts";
import { getCredentialApplication } from "../storage/credentialApplications.ts";
import { forgetCopiesOf } from "../storage/tabCopy.ts";
import "./AccountsSheet.css";
import { toUnicode } from "../util/domain.ts";
import { opensElsewhere } from "../util/opensElsewhere.ts";
import { openInNewTab, switchTo } from "./switchAccount.ts";

const isSame = (a: AccountRecord, b: AccountRecord) =>
  a.info.id === b.info.id && a.instanceURL === b.instanceURL;

/** Changes one record of the newest list, whatever other tabs have done to the others. */
function changeAccount(
  account: AccountRecord,
  change: (known: AccountRecord) => AccountRecord | null,
): Promise<void> {
  return saveAccounts((accounts) =>
    accounts.flatMap((known) => (isSame(known, account) ? (change(known) ?? []) : known)),
  );
}

/** Puts an account elsewhere in the list: before all others, or one place up or down. */
function moveAccount(account: AccountRecord, to: "first" | "up" | "down"): Promise<void> {
  return saveAccounts((accounts) => {
    const from = accounts.findIndex((known) => isSame(known, account));
    const target = to === "first" ? 0 : from + (to === "up" ? -1 : 1);
    const moved = [...accounts];
    const [taken] = moved.splice(from, 1);
    if (!taken || target < 0 || target > moved.length) return accounts;
    moved.splice(target, 0, taken);
    return moved;
  });
}

function showProfile({ info, instanceURL }: AccountRecord): void {
  states.showAccount = `${info.username}@${instanceURL}`;
}

/** The account leaves this device first; its server is told, and nobody waits for the answer. */
async function logOut(account: AccountRecord, isRemoved: boolean): Promise<void> {
  const { accessToken, instanceURL, vapidKey } = account;
  const isOwn = isCurrentAccount(account.info.id, instanceURL);
  await changeAccount(account, ({ accessToken: _, ...known }) => (isRemoved ? null : known));
  forgetCopiesOf(`${account.info.id}@${instanceURL}`);
  const application = account.application ?? getCredentialApplication(instanceURL);
  if (accessToken && application) void revokeAccessToken({ instanceURL, ...application, token: accessToken });
  // Notifications would go on when the server can't be told. Another account there may be the one that gets them.
  const isLast = !getAccounts().some((other) => other.accessToken && other.instanceURL === instanceURL);
  if (vapidKey && isLast) await settle([dropPushFrom(vapidKey)]);
  if (isOwn && isRemoved) deleteCurrentAccountID();
  await forgetAnswers();
  if (isOwn || isRemoved) location.href = location.pathname || "/";
}

interface RowProps {
  account: AccountRecord;
  position: number;
  count: number;
  onChange: () => void;
  onClose?: () => void;
}

function RowMenu({ account, position, count, onChange }: RowProps) {
  const { info, instanceURL, accessToken } = account;
  const isSeveral = count > 1;
  const isLoggedOut = !accessToken;
  const isCurrent = isCurrentAccount(info.id, instanceURL);
  const handle = toUnicode(String(info.acct));
  const name = (
    <span key="handle" class="bidi-isolate">
      @{handle}
    </span>
  );
  const act = (work: Promise<void>) => void work.then(onChange);
  return (
    <ViewportMenu
      align="end"
      menuButton={
        <button type="button" class="icon-btn">
          <Icon icon="more" size="l" alt={t("More")} />
        </button>
      }
    >
      {isSeveral && (
        <MenuItem disabled={isCurrent || isLoggedOut} onClick={() => void switchTo(account)}>
          <Icon icon="transfer" />
          <span>{t("Switch to this account")}</span>
        </MenuItem>
      )}
      {isSeveral && !isStandalone() && !isCurrent && !isLoggedOut && (
        <MenuItem onClick={() => openInNewTab(account)}>
          <Icon icon="external" />
          <span>{t("Switch in new tab/window")}</span>
        </MenuItem>
      )}
      {isSeveral && <MenuDivider />}
      <MenuItem onClick={() => showProfile(account)}>
        <Icon icon="user" />
        <span>{t("View profile…")}</span>
      </MenuItem>
      <MenuDivider />
      {isSeveral && (
        <>
          <MenuItem
            disabled={position === 0 || isLoggedOut}
            onClick={() => act(moveAccount(account, "first"))}
          >
            <Icon icon="check-circle" />
            <span>{t("Set as default")}</span>
          </MenuItem>
          <MenuItem disabled={position <= 1} onClick={() => act(moveAccount(account, "up"))}>
            <Icon icon="arrow-up" />
            <span>{t("Move up")}</span>
          </MenuItem>
          <MenuItem
            disabled={position === 0 || position === count - 1}
            onClick={() => act(moveAccount(account, "down"))}
          >
            <Icon icon="arrow-down" />
            <span>{t("Move down")}</span>
          </MenuItem>
          <MenuDivider />
        </>
      )}
      {isLoggedOut ? (
        <MenuConfirm
          subMenu
          menuItemClassName="danger"
          confirmLabel={
            <>
              <Icon icon="x" />
              <span>
                <RichText
                  text="Remove <0>@{unicodeAcct}</0>?"
                  values={{ unicodeAcct: handle }}
                  components={[name]}
                />
              </span>
            </>
          }
          onClick={() => act(logOut(account, true))}
        >
          <>
            <Icon icon="x" />
            <span>{t("Remove account…")}</span>
          </>
        </MenuConfirm>
      ) : (
        <MenuConfirm
          subMenu
          menuItemClassName="danger"
          confirmLabel={
            <>
              <Icon icon="exit" />
              <span>
                <RichText
                  text="Log out <0>@{unicodeAcct}</0>?"
                  values={{ unicodeAcct: handle }}
                  components={[name]}
                />
              </span>
            </>
          }
          menuExtras={
            <MenuItem className="danger" onClick={() => act(logOut(account, true))}>
              <Icon icon="x" />
              <span>
                <RichText
                  text="Log out and remove <0>@{unicodeAcct}</0>"
                  values={{ unicodeAcct: handle }}
                  components={[name]}
                />
              </span>
            </MenuItem>
          }
          onClick={() => act(logOut(account, false))}
        >
          <>
            <Icon icon="exit" />
            <span>{t("Log out…")}</span>
          </>
        </MenuConfirm>
      )}
    </ViewportMenu>
  );
}

function Row(props: RowProps) {
  const { account, position, count, onChange, onClose } = props;
  const { info, instanceURL, accessToken, createdAt } = account;
  const isSeveral = count > 1;
  const isCurrent = isCurrentAccount(info.id, instanceURL);
  const handle = String(info.acct);
  const acct = isSeveral && !handle.includes("@") ? `${handle}@${instanceURL}` : handle;

  function handleName(event: MouseEvent) {
    event.preventDefault();
    pulse("medium");
    if (!accessToken) {
      location.hash = `#/login?instance=${encodeURIComponent(instanceURL)}`;
      onClose?.();
    } else if (isCurrent) showProfile(account);
    else void switchTo(account);
  }

  async function refresh() {
    if (!isCurrent) return;
    const fresh = await clientApi().masto.v1.accounts.$select(info.id).fetch();
    await changeAccount(account, (known) => ({ ...known, info: { ...known.info, ...fresh } }));
    onChange();
  }

  return (
    <li>
      {isSeveral && (
        <span class={isCurrent ? "account-current current" : "account-current"}>
          {isCurrent && <Icon icon="check-circle" alt={t("Current")} />}
        </span>
      )}
      {/* Whatever its server says of it, an account can be logged out, and the others used. */}
      <GuardedRow>
        {() => (
          <Avatar url={info.avatarStatic} size="xxl" onDblClick={() => void refresh().catch(() => {})} />
        )}
      </GuardedRow>
      <div class="account-names">
        <GuardedRow>
          {() => <NameText account={{ ...info, acct }} showAcct onClick={handleName} />}
        </GuardedRow>
        <div class="account-states">
          {!accessToken && <span class="tag danger">{t("Logged out")}</span>}
          {position === 0 && isSeveral && <span class="tag">{t("Default")}</span>}
        </div>
        {createdAt && (
          <small class="insignificant">
            <Icon icon="account-add" />{" "}
            <RichText
              text="Connected on {0} (<0/>)"
              values={[<time key="0">{niceDateTime(createdAt)}</time>]}
              components={[<RelativeTime key="0" datetime={new Date(createdAt)} />]}
            />
          </small>
        )}
      </div>
      <RowMenu {...props} />
    </li>
  );
}

/** All accounts of this device: to switch between them, order them, and log out. */
export function AccountsSheet({ onClose }: { onClose?: () => void }) {
  // Read each time: an import over this sheet changes them, too.
  const accounts = getAccounts();
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [list] = useAutoAnimate<HTMLUListElement>();
  const isSeveral = accounts.length > 1;
  return (
    <Sheet id="accounts-container" title={t("Accounts")} onClose={onClose}>
      <ul ref={list} class="accounts-list">
        {accounts.map((account, position) => (
          <Row
            key={`${account.info.id}@${account.instanceURL}`}
            account={account}
            position={position}
            count={accounts.length}
            onChange={() => redraw(undefined)}
            onClose={onClose}
          />
        ))}
      </ul>
      <p>
        <Link to="/login" class="btn" onClick={(event) => opensElsewhere(event) || onClose?.()}>
          <Icon icon="plus" /> {t("Add an existing account")}
        </Link>
      </p>
      {isSeveral && (
        <p class="insignificant">
          <small>
            <RichText
              text="Note: <0>Default</0> account will always be used for first load. Switched accounts will persist during the session."
              components={[<i key="0" />]}
            />
          </small>
        </p>
      )}
      <p>
        <button
          type="button"
          class="btn plain"
          onClick={() => {
            states.showImportExportAccounts = true;
          }}
        >
          {t("Import/export")}
        </button>
      </p>
    </Sheet>
  );
}
