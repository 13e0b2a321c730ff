import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { ZapForm, type ZapFormProps } from "./ZapForm.tsx";
import "./ZapDialog.css";

interface ZapDialogProps extends Omit<ZapFormProps, "recipient"> {
  open: boolean;
  /** Of the recipient. */
  pubkey: string;
}

/** Asks how much somebody shall get, and with which words. */
export function ZapDialog({ open, setOpen, pubkey, ...props }: ZapDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const form = <ZapForm recipient={pubkey} setOpen={setOpen} {...props} />;
  const title = (
    <span className="zap-title">
      {t("Zap to")}
      <UserAvatar userId={pubkey} size="small" />
      <Username userId={pubkey} className="zap-title-name" />
    </span>
  );
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={setOpen}>
      <DrawerContent title={t("Zap to")} className="zap-drawer">
        <DrawerTitle>{title}</DrawerTitle>
        {form}
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={setOpen}>
      <DialogContent onOpenAutoFocus={(event) => event.preventDefault()}>
        <DialogTitle>{title}</DialogTitle>
        {form}
      </DialogContent>
    </Dialog>
  );
}
