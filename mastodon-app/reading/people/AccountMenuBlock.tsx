import { MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { copyText } from "../../core/kit/toasts/copyText.ts";
import { states } from "../../core/state/states.ts";
import { toUnicode } from "../../core/util/domain.ts";
import { getHandle } from "../accounts/accountPosts.ts";
import { getBanner, type PicturedAccount } from "./banner.ts";
import { HandleInfo } from "./HandleInfo.tsx";
import { showAccountCode } from "./showAccountCode.ts";

interface AccountMenuBlockProps {
  info: PicturedAccount;
  instance: string;
  isSelf: boolean;
  onEdit: () => void;
}

function showPicture(url: string, description: string | null | undefined): void {
  const picture = { id: url, type: "image", url, previewUrl: url, description } as const;
  states.showMediaModal = { mediaAttachments: [picture] };
}

const isWide = () => matchMedia("(min-width: 40em)").matches;

/** Whose page this is. A press opens what belongs to the name and its pictures. */
export function AccountMenuBlock({ info, instance, isSelf, onEdit }: AccountMenuBlockProps) {
  const handle = `@${toUnicode(getHandle(info, instance))}`;
  const { staticUrl: header, isAvatar } = getBanner(info);
  const canEdit =
    isSelf && clientApi({ instance }).authenticated && supportsFeature("@mastodon/profile-edit");
  return (
    <ViewportMenu
      shift={isWide() ? 114 : 64}
      menuButton={
        <button
          type="button"
          class="account-menu-button"
          aria-label={handle}
          aria-description={info.avatarDescription || undefined}
        >
          <AccountBlock account={info} instance={instance} avatarSize="xxxl" onClick={() => {}} />
        </button>
      }
    >
      <MenuHeader>
        <HandleInfo acct={info.acct} instance={instance} />
      </MenuHeader>
      <MenuItem
        onClick={() =>
          void copyText(handle, { done: t("Handle copied"), failed: t("Unable to copy handle") })
        }
      >
        <Icon icon="link" /> <span>{t("Copy handle")}</span>
      </MenuItem>
      <MenuItem onClick={() => showAccountCode(info, instance)}>
        <Icon icon="qrcode" /> <span>{t("QR code")}</span>
      </MenuItem>
      {safeHref(info.url) && (
        <MenuItem href={safeHref(info.url)} target="_blank" rel="noopener">
          <Icon icon="external" /> <span>{t("Go to original profile page")}</span>
        </MenuItem>
      )}
      <MenuDivider />
      <MenuItem onClick={() => showPicture(info.avatarStatic || info.avatar, info.avatarDescription)}>
        <Icon icon="user" /> <span>{t("View profile image")}</span>
      </MenuItem>
      {header && !isAvatar && (
        <MenuItem onClick={() => showPicture(header, info.headerDescription)}>
          <Icon icon="media" /> <span>{t("View profile header")}</span>
        </MenuItem>
      )}
      {canEdit && (
        <>
          <MenuDivider />
          <MenuItem onClick={onEdit}>
            <Icon icon="pencil" /> <span>{t("Edit profile")}</span>
          </MenuItem>
        </>
      )}
    </ViewportMenu>
  );
}
