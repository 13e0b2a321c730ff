/*
 * Wraps its children so that they open a short description of the client: in a drawer on small
 * screens, in a dialog on others. Both frames share AboutContent and one open state, while the
 * title is set per frame because each has its own title component.
 */
import { type ReactNode, useState } from "react";
import { Username } from "../../../accounts/people/Username.tsx";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { MAKER_AUTHOR_PUBKEY, SOURCE_CODE_URL } from "../../../services/constants/urls.ts";
import { Logo } from "../../../ui/drawings/Logo.tsx";
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from "../../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle, DrawerTrigger } from "../../../ui/overlays/Drawer.tsx";
import "./AboutDialog.css";

/**
 * Used as the heading in both frames and as the title of the drawer's content.
 */
const NAME = "Corvane";

/** Says what the client is and who made it. The children open it. */
export function AboutDialog({ children }: { children: ReactNode }) {
  const { isSmallScreen } = useScreenSize();
  // Held above the choice of frame, so that a window resized across the limit while open goes on
  // showing the content in the other frame.
  const [isOpen, setIsOpen] = useState(false);
  // With `asChild` the children serve as the trigger themselves instead of sitting inside another
  // button. They should be a single element that takes the handlers and attributes passed to it,
  // as SettingsRow does in the menu.
  return isSmallScreen ? (
    <Drawer open={isOpen} onOpenChange={setIsOpen}>
      <DrawerTrigger asChild>{children}</DrawerTrigger>
      <DrawerContent title={NAME}>
        <div className="about">
          <Logo className="about-logo" />
          <DrawerTitle>{NAME}</DrawerTitle>
          <AboutContent />
        </div>
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>{children}</DialogTrigger>
      <DialogContent>
        <div className="about">
          <Logo className="about-logo" />
          <DialogTitle>{NAME}</DialogTitle>
          <AboutContent />
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * The body without a title, as that differs between drawer and dialog.
 */
const AboutContent = () => (
  <>
    <p>A user-friendly Nostr client for exploring relay feeds</p>
    <p>
      Made by <Username userId={MAKER_AUTHOR_PUBKEY} showAt className="about-link" />
    </p>
    <p>
      Source code:{" "}
      <a className="about-link" href={SOURCE_CODE_URL} target="_blank" rel="noopener noreferrer">
        GitHub
      </a>
      <small>If you like Corvane, please consider giving it a star ⭐</small>
    </p>
  </>
);
