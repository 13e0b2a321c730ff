import { Zap } from "lucide-react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";
import { leadIntoPanel } from "../../ui/navigation/pageFocus.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { Content } from "../content/Content.tsx";
import { Timestamp } from "../inline/Timestamp.tsx";
import type { StuffZap } from "../stats/stuffStats.ts";
import "./ZapDetailsDialog.css";

interface ZapDetailsDialogProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
  zap: StuffZap;
}

/** Who sent a zap, when, and all that they wrote with it. */
export function ZapDetailsDialog({ open, setOpen, zap }: ZapDetailsDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const title = t("Zap Details");
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={setOpen}>
      <DrawerContent title={title} className="zap-drawer">
        <DrawerTitle>{title}</DrawerTitle>
        <ZapDetails zap={zap} />
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={setOpen}>
      <DialogContent onOpenAutoFocus={leadIntoPanel}>
        <DialogTitle>{title}</DialogTitle>
        <ZapDetails zap={zap} />
      </DialogContent>
    </Dialog>
  );
}

const ZapDetails = ({ zap: { pubkey, amount, comment, created_at } }: { zap: StuffZap }) => (
  <div className="zap-details">
    <div className="zap-details-head">
      <UserAvatar userId={pubkey} />
      <div className="zap-details-sender">
        <Username userId={pubkey} />
        <Timestamp timestamp={created_at} />
      </div>
      <div className="zap-details-amount">
        <Zap aria-hidden />
        {formatAmount(amount)}
      </div>
    </div>
    {comment && <Content content={comment} />}
  </div>
);
