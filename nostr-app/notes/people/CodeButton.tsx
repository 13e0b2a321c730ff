import { QrCode as QrIcon } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { leadIntoPanel } from "../../ui/navigation/pageFocus.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { QrCode } from "../../ui/QrCode.tsx";
import "./CodeButton.css";

const CODE_SIZE = 512;

interface CodeButtonProps {
  /** What it is called, and the panel that it opens. */
  title: string;
  /** What a camera reads. */
  code: string;
  header: ReactNode;
  /** The code as text, to be copied. */
  chip: ReactNode;
  className?: string | undefined;
}

/** Opens a code that somebody beside the user can scan. */
export function CodeButton({ title, code, header, chip, className }: CodeButtonProps) {
  const { isSmallScreen } = useScreenSize();
  const [isOpen, setIsOpen] = useState(false);
  const panel = (
    <div className="code-panel">
      {header}
      <QrCode value={code} size={CODE_SIZE} />
      {chip}
    </div>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses, also those in the panel, from the card around it
    <span className="code-button-place" onClick={(event) => event.stopPropagation()}>
      <Button
        variant="outline"
        size="icon"
        className={joinClasses("code-button", className)}
        title={title}
        aria-label={title}
        onClick={() => setIsOpen(true)}
      >
        <QrIcon aria-hidden />
      </Button>
      {isSmallScreen ? (
        <Drawer open={isOpen} onOpenChange={setIsOpen}>
          <DrawerContent title={title}>{panel}</DrawerContent>
        </Drawer>
      ) : (
        <Dialog open={isOpen} onOpenChange={setIsOpen}>
          <DialogContent className="code-dialog" onOpenAutoFocus={leadIntoPanel}>
            <DialogTitle className="only-spoken">{title}</DialogTitle>
            {panel}
          </DialogContent>
        </Dialog>
      )}
    </span>
  );
}
