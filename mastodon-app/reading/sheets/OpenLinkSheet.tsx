/*
 * Shows the address behind a link and lets the reader open, copy or share it, or stay. For display
 * the address is taken apart so that the host stands out, while copying and sharing use the url as
 * it was given and opening passes it through safeHref. Open and Cancel close the sheet; copying
 * and sharing leave it open.
 */
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { canShareAddress, shareAddress } from "../../core/kit/shareAddress.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { copyText } from "../../core/kit/toasts/copyText.ts";
import { parseURL } from "../../core/util/domain.ts";
import "./sheets.css";

export interface OpenLinkSheetProps {
  url: string;
  /** What the link calls itself */
  linkText?: string;
  onClose: () => void;
}

/** The address with its host to the fore: that is what tells a reader where a link leads. */
function ReadableAddress({ url }: { url: string }) {
  const address = parseURL(url);
  // Text that can't be parsed as an address is shown whole, so the reader still sees what the link
  // holds.
  if (!address) return <>{url}</>;
  const { protocol, hostname, pathname, search, hash } = address;
  return (
    <>
      <span class="insignificant">{`${protocol}//`}</span>
      <b>{hostname}</b>
      <wbr />
      <span class="insignificant">{pathname + search + hash}</span>
    </>
  );
}

/** Asks before the client is left for an address that the link's text doesn't tell. */
export function OpenLinkSheet({ url, linkText, onClose }: OpenLinkSheetProps) {
  if (!url) return null;
  return (
    <Sheet id="open-link-container" title={t("Open link?")} onClose={onClose}>
      {linkText && (
        <p class="open-link-text">
          <Icon icon="cursor-hand" /> <span dir="auto">{linkText}</span>
          <br />
          <Icon icon="arrow-down" />
        </p>
      )}
      <p class="open-link-address" dir="ltr">
        <ReadableAddress url={url} />
      </p>
      <footer class="open-link-actions">
        <button type="button" class="btn plain" onClick={onClose}>
          {t("Cancel")}
        </button>
        <span class="spacer" />
        <button
          type="button"
          class="btn plain"
          onClick={() => void copyText(url, { done: t("Link copied"), failed: t("Unable to copy link") })}
        >
          <Icon icon="copy" /> {t("Copy")}
        </button>
        {canShareAddress(url) && (
          <button type="button" class="btn plain" onClick={() => void shareAddress(url).catch(() => {})}>
            <Icon icon="share" /> {t("Share…")}
          </button>
        )}
        <a
          class="btn primary"
          href={safeHref(url)}
          target="_blank"
          rel="noopener noreferrer"
          onClick={onClose}
        >
          {t("Open")}
        </a>
      </footer>
    </Sheet>
  );
}
