/*
 * Shows a text as a QR code in a dialog, with the text itself written beneath. Each button appears
 * only if its callback is given, so without `onClose` the dialog offers no way to close it.
 */
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import type { QrCodeRequest } from "../../core/state/sheetRequests.ts";
import { QrCodeSvg } from "./QrCodeSvg.tsx";
import "./codes.css";

export interface QrCodeModalProps extends QrCodeRequest {
  onClose?: () => void;
}

/**
 * Worked out once, when the module loads. Browsers leave out `mediaDevices` on pages without a
 * secure context, and the scan button then gives way to an empty span.
 */
const hasCamera = Boolean(navigator.mediaDevices?.getUserMedia);

/** A text as a code over the whole page, for another device to read. */
export function QrCodeModal({
  text,
  arena,
  backgroundMask,
  caption,
  onClose,
  onScannerClick,
}: QrCodeModalProps) {
  return (
    <div id="qr-code-container" role="dialog" aria-label={t("QR code")} tabIndex={-1}>
      <div class="code-controls">
        {hasCamera && onScannerClick ? (
          <button type="button" class="icon-btn" onClick={() => onScannerClick()}>
            <Icon icon="scan" size="l" alt={t("Scan QR code")} />
          </button>
        ) : (
          <span />
        )}
        {onClose && (
          <button type="button" class="icon-btn" onClick={() => onClose()}>
            <Icon icon="x" size="l" alt={t("Close")} />
          </button>
        )}
      </div>
      <QrCodeSvg text={text} arena={arena} backgroundMask={backgroundMask} caption={caption} />
      <p class="code-text bidi-isolate">{text}</p>
    </div>
  );
}
