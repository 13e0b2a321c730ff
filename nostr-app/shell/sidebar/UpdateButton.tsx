/*
 * Turns the updater's state into a button, or into nothing when updates aren't supported or the
 * status calls for no display. The status selects icon, title, action text and what a press runs.
 * The updater context does the work itself; this component keeps no state.
 */
import { CircleAlert, Download, RotateCw } from "lucide-react";
import type { CSSProperties } from "react";
import { formatPercent } from "../../i18n/formatPercent.ts";
import { useUpdater } from "../../providers/contexts/UpdaterContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import "./UpdateButton.css";

/**
 * The keys double as the list of statuses that are shown: a status without an icon here draws no
 * button.
 */
const ICONS = { "download-error": CircleAlert, downloading: Download, downloaded: RotateCw };

/**
 * Narrows the status to the three keys, which lets the lookups below go without a fallback. hasOwn
 * ignores inherited names such as "toString".
 */
const isShown = (status: string): status is keyof typeof ICONS => Object.hasOwn(ICONS, status);

/** An update of the desktop shell: how far it has come, and the press that installs it or tries again. */
export function UpdateButton({ collapse }: { collapse: boolean }) {
  const t = useMessages();
  const { state, download, install } = useUpdater();
  const { status, newVersion: version = "", progressPercent = 0, error } = state;
  if (!state.supported || !isShown(status)) return null;

  const Icon = ICONS[status];
  const failure = t("Try again later or check your connection");
  const title = {
    "download-error": error ? `${failure}: ${error}` : failure,
    downloading: t("Downloading update v{{version}}…", { version }),
    downloaded: t("Update ready: v{{version}}", { version }),
  }[status];
  // The percentage arrives on a scale of 100 and the formatter gets a fraction: 40.4 becomes 0.404
  // and reads 40%.
  const action = {
    "download-error": t("Retry"),
    downloading: formatPercent(progressPercent / 100),
    downloaded: t("Restart now"),
  }[status];
  // React's CSSProperties type has no custom properties, so the name is added to the type by hand.
  const progress: CSSProperties & Record<"--progress", string> = { "--progress": `${progressPercent}%` };

  function handleClick() {
    // The button is disabled while downloading, so the download branch serves the retry after an
    // error.
    const run = status === "downloaded" ? install : download;
    run().catch((cause: unknown) => console.error("[updater]", cause));
  }
  return (
    <button
      type="button"
      className="update-button"
      data-status={status}
      data-collapsed={collapse || undefined}
      style={progress}
      title={title}
      aria-label={collapse ? title : undefined}
      disabled={status === "downloading"}
      onClick={handleClick}
    >
      {status !== "downloaded" && <span className="update-progress" />}
      <Icon aria-hidden />
      {!collapse && (
        <span className="update-text">
          <span>v{version}</span>
          <small>{action}</small>
        </span>
      )}
    </button>
  );
}
