import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import type { EmbedRequest } from "../../core/state/sheetRequests.ts";
import { getDomain } from "../../core/util/domain.ts";
import { getEmbedAddress } from "../post/getEmbedAddress.ts";
import "./sheets.css";

/** What a player needs; its page keeps its own origin, which is never this client's. */
const RIGHTS =
  "allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-forms allow-presentation";

export interface LinkEmbedModalProps extends EmbedRequest {
  onClose: () => void;
}

/** Plays the film or the music behind a link. Of the markup that the server hands over only an address is taken. */
export function LinkEmbedModal({ html, url, width, height, onClose }: LinkEmbedModalProps) {
  const address = getEmbedAddress(html);
  return (
    <div class="embed-modal-container" role="dialog" aria-label={address && getDomain(address)} tabIndex={-1}>
      <div class="top-controls">
        <button type="button" class="icon-btn light" onClick={onClose}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </button>
        {safeHref(url) && (
          <a class="btn light" href={safeHref(url)} target="_blank" rel="noopener">
            <span>{t("Open in new window")}</span> <Icon icon="external" />
          </a>
        )}
      </div>
      <div
        class="embed-content"
        style={{
          "--width": `${width}px`,
          "--height": `${height}px`,
          ...(width && height && { "--aspect-ratio": `${width}/${height}` }),
        }}
      >
        {address && (
          <iframe
            src={address}
            title={getDomain(address)}
            sandbox={RIGHTS}
            allow="fullscreen; autoplay; encrypted-media; picture-in-picture"
            allowFullScreen
            referrerPolicy="strict-origin-when-cross-origin"
          />
        )}
      </div>
    </div>
  );
}
