import { useMessages } from "../../providers/hooks/useMessages.ts";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";

const AccountPanel = lazyContent(async () => (await import("./AccountPanel.tsx")).AccountPanel);

interface AccountMenuDrawerProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
}

export function AccountMenuDrawer({ open, setOpen }: AccountMenuDrawerProps) {
  const t = useMessages();
  return (
    <Drawer open={open} onOpenChange={setOpen} direction="left">
      <DrawerContent title={t("Menu")}>
        <AccountPanel onClose={() => setOpen(false)} />
      </DrawerContent>
    </Drawer>
  );
}
