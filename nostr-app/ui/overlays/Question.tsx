import type { ReactNode } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "./AlertDialog.tsx";
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle } from "./Drawer.tsx";
import { OverlayHeader } from "./OverlayParts.tsx";

interface QuestionProps {
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  title: string;
  text: ReactNode;
  /** What it is about, between the text and the buttons. */
  children?: ReactNode;
  /** What the button says that does it. */
  yes: string;
  onYes: () => unknown;
  /** On phones it comes from below. */
  isDrawerOnPhones?: boolean;
}

/** Asks before something that can't be taken back. */
export function Question(props: QuestionProps) {
  const { isOpen, setOpen, title, text, children, yes, onYes, isDrawerOnPhones } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  function handleYes() {
    setOpen(false);
    onYes();
  }
  return isSmallScreen && isDrawerOnPhones ? (
    <Drawer open={isOpen} onOpenChange={setOpen}>
      <DrawerContent title={title}>
        <div className="drawer-question">
          <OverlayHeader>
            <DrawerTitle>{title}</DrawerTitle>
            <DrawerDescription>{text}</DrawerDescription>
          </OverlayHeader>
          {children}
          <Button variant="outline" size="lg" onClick={() => setOpen(false)}>
            {t("Cancel")}
          </Button>
          <Button variant="destructive" size="lg" onClick={handleYes}>
            {yes}
          </Button>
        </div>
      </DrawerContent>
    </Drawer>
  ) : (
    <AlertDialog open={isOpen} onOpenChange={setOpen}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{text}</AlertDialogDescription>
        </AlertDialogHeader>
        {children}
        <AlertDialogFooter>
          <AlertDialogCancel>{t("Cancel")}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={handleYes}>
            {yes}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
