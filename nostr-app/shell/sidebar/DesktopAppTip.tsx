/*
 * Offers the desktop app in the sidebar and leads to the download dialog. The same tip content
 * stands in a box when the sidebar is wide, and in a popover behind an icon when it is collapsed.
 * DesktopAppTip owns all the state; Tip just reports its two presses upwards. Dismissal is also
 * written to local storage, so it outlasts the component.
 */
import { Monitor, X } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { localStorageService } from "../../services/singletons.ts";
import { canShowDesktopAppTip } from "../../services/util/device.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { DesktopDownloadDialog } from "../../ui/desktop/DesktopDownloadDialog.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import "./DesktopAppTip.css";

interface TipProps {
  onDismiss: () => void;
  onDownload: () => void;
}

function Tip({ onDismiss, onDownload }: TipProps) {
  const t = useMessages();
  return (
    <>
      <div className="desktop-tip-heading">
        <Monitor aria-hidden />
        <strong>{t("Try the desktop app")}</strong>
        <button type="button" className="desktop-tip-dismiss" aria-label={t("Dismiss")} onClick={onDismiss}>
          <X aria-hidden />
        </button>
      </div>
      <p>{t("No browser relay connection limit, for a better following feed experience.")}</p>
      <Button variant="secondary" size="sm" onClick={onDownload}>
        {t("Download")}
      </Button>
    </>
  );
}

/** Tells users of a desktop browser about the desktop app, until they dismiss it. */
export function DesktopAppTip({ collapse }: { collapse: boolean }) {
  const t = useMessages();
  // The initializer function runs on mount alone, so storage isn't read again at each render.
  // Later changes reach this component through handleDismiss.
  const [isDismissed, setIsDismissed] = useState(() => localStorageService.getDismissedDesktopAppTip());
  const [isTipOpen, setIsTipOpen] = useState(false);
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  // Stands after the hooks, since React needs the same hooks to run in every render.
  if (isDismissed || !canShowDesktopAppTip()) return null;

  // Storage serves later mounts, the state hides the tip now. Once isDismissed is true the
  // component returns null, and the dialog goes with it.
  function handleDismiss() {
    localStorageService.setDismissedDesktopAppTip(true);
    setIsTipOpen(false);
    setIsDismissed(true);
  }
  // The popover closes before the dialog opens. The dialog stands outside the popover's content,
  // so closing the one doesn't unmount the other.
  function handleDownload() {
    setIsTipOpen(false);
    setIsDialogOpen(true);
  }
  const tip = <Tip onDismiss={handleDismiss} onDownload={handleDownload} />;
  return (
    <>
      {collapse ? (
        <Popover open={isTipOpen} onOpenChange={setIsTipOpen}>
          <PopoverTrigger
            className="desktop-tip-button"
            title={t("Try the desktop app")}
            aria-label={t("Try the desktop app")}
          >
            <Monitor aria-hidden />
          </PopoverTrigger>
          <PopoverContent
            className="desktop-tip desktop-tip-panel"
            side="right"
            align="end"
            aria-label={t("Try the desktop app")}
          >
            {tip}
          </PopoverContent>
        </Popover>
      ) : (
        <aside className="desktop-tip desktop-tip-box">{tip}</aside>
      )}
      <DesktopDownloadDialog open={isDialogOpen} onOpenChange={setIsDialogOpen} />
    </>
  );
}
