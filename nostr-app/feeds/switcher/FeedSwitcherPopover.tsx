/*
 * Joins the title button to the list of feeds, as a drawer on a small screen and as a popover on a
 * large one. Both share one open state, and the menu gets `close` to end it after a choice. Where
 * no feed can be chosen, just the button is drawn.
 */
import { useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { FeedSwitcher } from "./FeedSwitcher.tsx";
import { canChooseFeed } from "./feedSource.ts";

/**
 * The menu's module is imported on demand, so the title can be drawn without it.
 */
const FeedSwitcherMenu = lazyContent(async () => (await import("./FeedSwitcherMenu.tsx")).FeedSwitcherMenu);

interface FeedSwitcherPopoverProps {
  className?: string;
  compact?: boolean;
}

/** The title of the home screen, with the choice of feeds behind it. */
export function FeedSwitcherPopover(props: FeedSwitcherPopoverProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  const title = t("Choose a feed");

  // Has to stay below the hooks, which React needs in the same order in every render.
  if (!canChooseFeed) return <FeedSwitcher {...props} />;
  // The drawer has no trigger of its own here, so the button opens it and announces a dialog
  // itself.
  if (isSmallScreen) {
    return (
      <>
        <FeedSwitcher {...props} aria-haspopup="dialog" onClick={() => setIsOpen(true)} />
        <Drawer open={isOpen} onOpenChange={setIsOpen}>
          <DrawerContent title={title} className="feed-switcher-drawer">
            <FeedSwitcherMenu close={close} />
          </DrawerContent>
        </Drawer>
      </>
    );
  }
  // With `asChild` the trigger passes its props to `FeedSwitcher`, which works because that
  // spreads them onto its button.
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <FeedSwitcher {...props} />
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={title} className="feed-switcher-panel">
        <FeedSwitcherMenu close={close} />
      </PopoverContent>
    </Popover>
  );
}
