import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Question } from "../../ui/overlays/Question.tsx";

interface DeleteConversationDialogProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
  onConfirm: () => void;
}

export function DeleteConversationDialog({ open, setOpen, onConfirm }: DeleteConversationDialogProps) {
  const t = useMessages();
  return (
    <Question
      isOpen={open}
      setOpen={setOpen}
      title={t("Delete conversation")}
      text={t(
        "Are you sure you want to delete this conversation? All messages will be permanently removed from this device.",
      )}
      yes={t("Delete")}
      onYes={onConfirm}
      isDrawerOnPhones
    />
  );
}
