import { Check, Copy, Download, RefreshCw } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { downloadTextFile } from "../../services/util/downloadTextFile.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Callout } from "../custody/Callout.tsx";
import { TextField } from "./TextField.tsx";
import { useCopied } from "./useCopied.ts";
import "./KeyBackup.css";

export interface KeyBackupProps {
  nsec: string;
  /** Whether this page, loaded again, would show the same key. A new one takes a moment. */
  isKept?: boolean;
  /** Whether another one was shown here before, which its owner may have saved. */
  isAnother?: boolean;
  /** Makes another key, where the account is not there yet. */
  onGenerate?: (() => void) | undefined;
  isDisabled?: boolean;
}

/** Shows a private key, and the ways to keep it. */
export function KeyBackup(props: KeyBackupProps) {
  const { nsec, isKept = true, isAnother = false, onGenerate, isDisabled = false } = props;
  const t = useMessages();
  const { isCopied, copy } = useCopied();
  return (
    <div className="key-backup">
      {isAnother && (
        <Callout
          variant="alert"
          title={t("This is a different key than before")}
          content={t(
            "The key that was shown here earlier is no longer available. If you have saved or used it, log in with it. Otherwise save this one.",
          )}
        />
      )}
      <TextField
        label={t("Your Private Key")}
        value={nsec}
        readOnly
        disabled={isDisabled}
        onClick={({ currentTarget }) => currentTarget.select()}
        end={
          onGenerate && (
            <Button
              variant="ghost"
              size="icon"
              title={t("Generate new key")}
              aria-label={t("Generate new key")}
              disabled={isDisabled}
              onClick={onGenerate}
            >
              <RefreshCw />
            </Button>
          )
        }
      />
      <div className="key-backup-actions">
        <Button
          variant="secondary"
          disabled={isDisabled || !isKept}
          onClick={() => downloadTextFile("nostr-private-key.txt", nsec)}
        >
          <Download />
          {t("Download Backup File")}
        </Button>
        <Button variant="secondary" disabled={isDisabled || !isKept} onClick={() => copy(nsec)}>
          {isCopied ? <Check /> : <Copy />}
          {t(isCopied ? "Copied to Clipboard" : "Copy to Clipboard")}
        </Button>
      </div>
    </div>
  );
}
