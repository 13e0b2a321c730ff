import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { useLocationChange } from "../../core/kit/links/useLocationChange.ts";
import { readHandle } from "../../core/kit/people/handle.ts";
import type { ShownAccount } from "../../core/state/sheetRequests.ts";
import { AccountInfo } from "./AccountInfo.tsx";
import { isWholeAccount } from "./isWholeAccount.ts";
import { lookUpAccount } from "./lookUpAccount.ts";

export interface AccountSheetProps {
  /** The account, or a handle or the address of a profile */
  account: ShownAccount | string;
  /** The server that it was read from */
  instance?: string;
  onClose: () => void;
}

/** Who somebody is, over the page that names them. */
export function AccountSheet({ account, instance: given, onClose }: AccountSheetProps) {
  const { instance } = clientApi({ instance: given });
  useLocationChange(onClose);
  const isNamed = typeof account === "string";
  // Of people in suggestions and old notes no more than a name is known.
  const shown = isNamed || isWholeAccount(account) ? account : account.acct;
  const key = `${isNamed ? account : account.id}@${instance}`;
  return (
    <section
      class="sheet account-sheet"
      id="account-container"
      role="dialog"
      aria-label={isNamed ? account : readHandle(account.acct).title}
      tabIndex={-1}
    >
      <button type="button" class="icon-btn sheet-close" onClick={onClose}>
        <Icon icon="x" size="l" alt={t("Close")} />
      </button>
      <div class="sheet-body">
        <AccountInfo
          key={key}
          account={shown}
          fetchAccount={() =>
            isNamed
              ? lookUpAccount(account, instance)
              : clientApi({ instance }).masto.v1.accounts.$select(account.id).fetch()
          }
          instance={instance}
        />
      </div>
    </section>
  );
}
