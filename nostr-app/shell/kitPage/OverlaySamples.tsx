/*
 * Draws buttons that open a menu, a popover, a dialog, drawers and toasts. The menu, the popover,
 * the dialog and the drawers get no open state from here: each is opened by the trigger nested in
 * it. The logout question is steered by state in OverlaySamples instead, and toasts need no
 * element in this card, since they are plain calls to the toast provider.
 */
import { Copy, Flag, Link, VolumeX } from "lucide-react";
import { type ComponentType, useState } from "react";
import { toast } from "../../providers/toast.ts";
import { Button } from "../../ui/controls/Button.tsx";
import {
  DropdownMenuCheckboxItem,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubTrigger,
} from "../../ui/DropdownMenuItems.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSubContent,
  DropdownMenuTrigger,
} from "../../ui/menus/DropdownMenu.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import type { DrawerDirection } from "../../ui/overlays/DrawerContext.ts";
import { LogoutDialog } from "../account/LogoutDialog.tsx";
import { Row, Sample } from "./Sample.tsx";

/**
 * Each direction gives one drawer with a trigger of its own, so "left" makes the button "Drawer
 * left". It is also the React key, so no direction may stand here twice.
 */
const DIRECTIONS: DrawerDirection[] = ["bottom", "left", "right"];

/**
 * Shows the kinds of entries a menu can have: plain, disabled, with a submenu and with a check
 * mark. No entry has a handler, so choosing one copies, mutes or reports nothing, and the check
 * mark is a constant that this component doesn't change. It takes no props and keeps no state, so
 * it can stand outside OverlaySamples.
 */
const MenuSample: ComponentType = () => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button variant="outline">Menu</Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="start">
      <DropdownMenuLabel>Note</DropdownMenuLabel>
      <DropdownMenuItem>
        <Link aria-hidden />
        Copy link
      </DropdownMenuItem>
      <DropdownMenuItem disabled>
        <Copy aria-hidden />
        Copy text
      </DropdownMenuItem>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <VolumeX aria-hidden />
          Mute
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <DropdownMenuItem>For everybody to see</DropdownMenuItem>
          <DropdownMenuItem>For you alone</DropdownMenuItem>
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
      <DropdownMenuCheckboxItem checked>Follow replies</DropdownMenuCheckboxItem>
      <DropdownMenuItem>
        <Flag aria-hidden />
        Report
      </DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
);

export function OverlaySamples() {
  // LogoutDialog has no trigger around it, so whether it is open must be kept here. The "Question"
  // button sets this to true, and the dialog gets the setter itself so that it can set it back;
  // without that, it would have no way to tell this component that it was closed.
  const [isLoggingOut, setIsLoggingOut] = useState(false);
  return (
    <Sample title="What opens above the page">
      <Row>
        <MenuSample />
        <Popover>
          <PopoverTrigger asChild>
            <Button variant="outline">Popover</Button>
          </PopoverTrigger>
          <PopoverContent align="start" aria-label="Popover">
            Relays are the servers that keep your notes. You choose them.
          </PopoverContent>
        </Popover>
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">Dialog</Button>
          </DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>Save as draft?</DialogTitle>
              <DialogDescription>You find it again where you write new notes.</DialogDescription>
            </DialogHeader>
            <DialogFooter>
              <Button variant="outline">Discard</Button>
              <Button>Save</Button>
            </DialogFooter>
          </DialogContent>
        </Dialog>
        {DIRECTIONS.map((direction) => (
          <Drawer key={direction} direction={direction}>
            <DrawerTrigger asChild>
              <Button variant="outline">Drawer {direction}</Button>
            </DrawerTrigger>
            <DrawerContent title="Post to">
              <div className="kit-drawer">
                <DrawerTitle>Post to</DrawerTitle>
                <p>Optimal relays and rooftops.example</p>
              </div>
            </DrawerContent>
          </Drawer>
        ))}
        <Button variant="outline" onClick={() => setIsLoggingOut(true)}>
          Question
        </Button>
        <LogoutDialog open={isLoggingOut} setOpen={setIsLoggingOut} />
      </Row>
      <Row>
        <Button variant="secondary" onClick={() => toast.success("Copied")}>
          Toast
        </Button>
        <Button variant="secondary" onClick={() => toast.error("No relay has taken your note")}>
          Toast of a failure
        </Button>
      </Row>
    </Sample>
  );
}
