import { t } from "../core/i18n/t.ts";
import { Icon } from "../core/kit/icons/Icon.tsx";
import { Avatar } from "../core/kit/people/Avatar.tsx";
import { getCurrentAccount } from "../core/storage/accounts.ts";
import { hasWindows } from "./drafts/handOver.ts";

export interface ComposeHeadProps {
  standalone: boolean;
  hasOpener: boolean;
  isLoading: boolean;
  popIn: () => void;
  popOut: () => void;
  minimize: () => void;
  close: () => void;
}

/** Who writes, and what can be done with the composer as a whole. */
export function ComposeHead(props: ComposeHeadProps) {
  const { standalone, hasOpener, isLoading } = props;
  const account = getCurrentAccount()?.info;
  return (
    <header class="composer-head">
      {account?.avatarStatic && <Avatar url={account.avatarStatic} size="xl" squircle={account.bot} />}
      <span class="composer-head-actions">
        {standalone && hasOpener && (
          <button type="button" class="icon-btn" disabled={isLoading} onClick={props.popIn}>
            <Icon icon="popin" size="l" alt={t("Pop in")} />
          </button>
        )}
        {!standalone && hasWindows() && (
          <button type="button" class="icon-btn" disabled={isLoading} onClick={props.popOut}>
            <Icon icon="popout" size="l" alt={t("Pop out")} />
          </button>
        )}
        {!standalone && (
          <button type="button" class="icon-btn" onClick={props.minimize}>
            <Icon icon="minimize" size="l" alt={t("Minimize")} />
          </button>
        )}
        <button type="button" class="icon-btn" onClick={props.close}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </button>
      </span>
    </header>
  );
}
