/*
 * Shows a full handle in two separately styled halves with a legend below, and keeps the ASCII
 * form of `acct` as the tooltip.
 */
import { toASCII } from "punycode/";
import { t } from "../../core/i18n/t.ts";
import { toUnicode } from "../../core/util/domain.ts";
import { getHandle } from "../accounts/accountPosts.ts";

/** Explains the two halves of an account's handle. */
export function HandleInfo({ acct, instance }: { acct: string; instance: string }) {
  // The split counts on a single "@" between the halves: `ann@host` gives `ann` and `host`. A
  // handle with a leading "@" would leave the username empty.
  const [username, server] = toUnicode(getHandle({ acct }, instance)).split("@");
  return (
    <div class="handle-info" title={toASCII(acct)}>
      <span class="handle-handle bidi-isolate">
        <b class="handle-username">{username}</b>
        <span class="handle-at">@</span>
        <b class="handle-server">{server}</b>
      </span>
      <div class="handle-legend">
        <span class="ib">
          <i class="handle-legend-icon username" /> {t("username")}
        </span>{" "}
        <span class="ib">
          <i class="handle-legend-icon server" /> {t("server domain name")}
        </span>
      </div>
    </div>
  );
}
