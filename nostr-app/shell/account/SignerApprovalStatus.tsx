import { LoaderCircle, X } from "lucide-react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useSignerPending } from "../../providers/hooks/useSignerPending.ts";
import { dismissSignerPendingIndicator } from "../../services/client/signerRequests.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./SignerApprovalStatus.css";

/** Says that the signer waits for the user, and can be put away; the request itself goes on. */
export function SignerApprovalStatusRow({ className }: { className?: string }) {
  const t = useMessages();
  return (
    <div role="status" className={joinClasses("signer-status", className)}>
      <LoaderCircle className="signer-spinner" aria-hidden />
      <span>{t("Waiting for signer approval...")}</span>
      <Button variant="ghost" size="icon" aria-label={t("Close")} onClick={dismissSignerPendingIndicator}>
        <X aria-hidden />
      </Button>
    </div>
  );
}

/**
 * At the top of small screens, above everything else. A dialog hides the page below it from screen readers, except for
 * what was there as a live region when it opened.
 */
export function SignerApprovalStatus() {
  const { isSmallScreen } = useScreenSize();
  const isPending = useSignerPending();
  if (!isSmallScreen) return null;
  return (
    <div className="signer-strip" aria-live="polite">
      {isPending && (
        <div className="signer-pill" data-above-overlays>
          <SignerApprovalStatusRow />
        </div>
      )}
    </div>
  );
}

export function SidebarSignerApprovalStatus({ collapsed }: { collapsed: boolean }) {
  const t = useMessages();
  const isPending = useSignerPending();
  if (!isPending) return null;
  if (!collapsed) return <SignerApprovalStatusRow className="signer-box" />;
  const text = t("Waiting for signer approval...");
  return (
    <Button
      variant="secondary"
      className="signer-collapsed"
      title={text}
      aria-label={`${text} ${t("Close")}`}
      onClick={dismissSignerPendingIndicator}
    >
      <LoaderCircle className="signer-spinner" aria-hidden />
      <X className="signer-cross" aria-hidden />
    </Button>
  );
}
