import { RefreshCw } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { formatPercent } from "../../../i18n/formatPercent.ts";
import { useUpdater } from "../../../providers/contexts/UpdaterContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toast } from "../../../providers/toast.ts";
import { isDesktopShell } from "../../../services/desktop/desktopBridge.ts";
import type { UpdaterState } from "../../../services/desktop/updaterState.ts";
import { Badge } from "../../../ui/Badge.tsx";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { SwitchRow } from "../SwitchRow.tsx";
import "./AutoUpdateRow.css";

const NEWS: readonly UpdaterState["status"][] = ["available", "downloading", "download-error", "downloaded"];

/** A refusal changes nothing that shows: the shell's state does that. */
const logFailure = (error: unknown) => console.error("[updater]", error);

/** How the desktop shell renews itself. */
export function AutoUpdateRow() {
  const t = useMessages();
  const { state, setAutoUpdate } = useUpdater();
  if (!isDesktopShell()) return null;
  return (
    <>
      <SwitchRow
        id="auto-update"
        title={t("Automatic updates")}
        description={t("Check for and download updates in the background")}
        isOn={state.autoUpdateEnabled}
        onChange={(isOn) => void setAutoUpdate(isOn).catch(logFailure)}
      />
      <SettingsRow
        title={
          <>
            {t("Check for updates")} {NEWS.includes(state.status) && <Badge>{t("NEW")}</Badge>}
          </>
        }
        description={<UpdateStatusText state={state} />}
        control={<UpdateActionRow />}
      />
    </>
  );
}

function UpdateStatusText({ state }: { state: UpdaterState }) {
  const t = useMessages();
  const { status, currentVersion, newVersion: version = "", progressPercent, error } = state;
  switch (status) {
    case "checking":
      return t("Checking for updates…");
    case "available":
      return t("Update available: v{{version}}", { version });
    case "not-available":
      return t("You are on the latest version ({{version}})", { version: `v${currentVersion}` });
    case "downloading": {
      const progress = progressPercent === undefined ? "" : ` ${formatPercent(progressPercent / 100)}`;
      return t("Downloading update v{{version}}…", { version }) + progress;
    }
    case "downloaded":
      return t("Update ready: v{{version}}", { version });
    case "download-error":
      return (
        <span className="update-failure">
          {t("Try again later or check your connection")}
          {error && <small>{error}</small>}
        </span>
      );
    case "error":
      return <span className="update-failure">{error || t("Failed to check for updates")}</span>;
    default:
      return `v${currentVersion}`;
  }
}

function UpdateActionRow() {
  const t = useMessages();
  const { state, check, download, install } = useUpdater();
  const [isChecking, setIsChecking] = useState(false);
  useOutcomeToast(state);

  async function handleCheck() {
    setIsChecking(true);
    try {
      await check();
      if (!state.supported) toast.info(t("Updates are not available in development mode"));
    } catch (error) {
      logFailure(error);
      toast.error(t("Failed to check for updates"));
    } finally {
      setIsChecking(false);
    }
  }

  const { status, autoUpdateEnabled } = state;
  if (status === "downloaded") {
    return (
      <Button size="sm" onClick={() => install().catch(logFailure)}>
        {t("Restart now")}
      </Button>
    );
  }
  if (status === "available" && !autoUpdateEnabled) {
    return (
      <Button size="sm" onClick={() => download().catch(logFailure)}>
        {t("Download")}
      </Button>
    );
  }
  if (status === "download-error") {
    return (
      <Button size="sm" variant="destructive" onClick={() => download().catch(logFailure)}>
        <RefreshCw aria-hidden />
        {t("Retry")}
      </Button>
    );
  }
  if (status === "downloading") {
    return (
      <Button size="sm" disabled aria-label={t("Loading...")}>
        <Spinner />
      </Button>
    );
  }
  const isBusy = isChecking || status === "checking";
  return (
    <Button size="sm" variant="secondary" disabled={isBusy} aria-busy={isBusy} onClick={handleCheck}>
      {isBusy ? <Spinner /> : <RefreshCw aria-hidden />}
      {t("Check")}
    </Button>
  );
}

/** Says what a check has come to, whoever began it. */
function useOutcomeToast({ status, currentVersion, newVersion: version = "", error }: UpdaterState): void {
  const t = useMessages();
  const previousStatus = useRef(status);
  useEffect(() => {
    const hasEnded = previousStatus.current === "checking" && status !== "checking";
    previousStatus.current = status;
    if (!hasEnded) return;
    if (status === "not-available") {
      toast.success(t("You are on the latest version ({{version}})", { version: `v${currentVersion}` }));
    } else if (status === "available") toast.info(t("Update available: v{{version}}", { version }));
    else if (status === "error") toast.error(error || t("Failed to check for updates"));
  }, [status, currentVersion, version, error, t]);
}
