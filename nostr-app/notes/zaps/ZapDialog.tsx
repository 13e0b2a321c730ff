import { useMessages } from "../../providers/hooks/useMessages.ts";
import { PaymentDialog } from "./PaymentDialog.tsx";
import { ZapForm, type ZapFormProps } from "./ZapForm.tsx";

interface ZapDialogProps extends Omit<ZapFormProps, "recipient"> {
  open: boolean;
  /** Of the recipient. */
  pubkey: string;
}

/** Asks how much somebody shall get, and with which words. */
export function ZapDialog({ open, setOpen, pubkey, ...props }: ZapDialogProps) {
  const t = useMessages();
  return (
    <PaymentDialog open={open} setOpen={setOpen} title={t("Zap to")} pubkey={pubkey}>
      <ZapForm recipient={pubkey} setOpen={setOpen} {...props} />
    </PaymentDialog>
  );
}
