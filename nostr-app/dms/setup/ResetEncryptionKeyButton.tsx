import { RotateCcw } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Question } from "../../ui/overlays/Question.tsx";
import { Spinner } from "../../ui/Spinner.tsx";

interface ResetEncryptionKeyButtonProps {
  /** Tells of its failures itself. */
  onConfirm: () => Promise<void>;
  className?: string;
}

export function ResetEncryptionKeyButton({ onConfirm, className }: ResetEncryptionKeyButtonProps) {
  const t = useMessages();
  const [isAsking, setIsAsking] = useState(false);
  const [isResetting, setIsResetting] = useState(false);

  async function handleConfirm() {
    setIsResetting(true);
    await onConfirm().finally(() => setIsResetting(false));
  }
  return (
    <>
      <Button
        variant="outline"
        className={className}
        disabled={isResetting}
        aria-busy={isResetting}
        onClick={() => setIsAsking(true)}
      >
        {isResetting ? <Spinner /> : <RotateCcw aria-hidden />}
        {t(isResetting ? "Resetting..." : "Reset Encryption Key")}
      </Button>
      <Question
        isOpen={isAsking}
        setOpen={setIsAsking}
        title={t("Reset Encryption Key")}
        text={t(
          "This action cannot be undone. After resetting, messages encrypted with the old key can no longer be decrypted, but the chat history already saved on this device will not be lost.",
        )}
        yes={t("Reset")}
        onYes={handleConfirm}
      />
    </>
  );
}
