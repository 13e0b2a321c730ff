import { type ComponentProps, type ComponentType, useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DropdownMenuItem } from "../DropdownMenuItems.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../menus/DropdownMenu.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../menus/Popover.tsx";
import { AlertDialog, AlertDialogContent, AlertDialogTitle } from "./AlertDialog.tsx";
import { Dialog, DialogContent, DialogTitle } from "./Dialog.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "./Drawer.tsx";

type Overlay = ComponentType<Pick<ComponentProps<typeof Dialog>, "open" | "onOpenChange">>;

const OVERLAYS: [name: string, Overlay][] = [
  [
    "dialog",
    (props) => (
      <Dialog {...props}>
        <DialogContent>
          <DialogTitle>Report</DialogTitle>
        </DialogContent>
      </Dialog>
    ),
  ],
  [
    "question",
    (props) => (
      <AlertDialog {...props}>
        <AlertDialogContent>
          <AlertDialogTitle>Report</AlertDialogTitle>
          <button type="button">No</button>
        </AlertDialogContent>
      </AlertDialog>
    ),
  ],
  [
    "drawer",
    ({ open = false, onOpenChange = () => {} }) => (
      <Drawer open={open} onOpenChange={onOpenChange}>
        <DrawerContent title="Report" />
      </Drawer>
    ),
  ],
];

function Screen({ Overlay }: { Overlay: Overlay }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Report
      </button>
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setIsOpen(true)}>Report</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Overlay open={isOpen} onOpenChange={setIsOpen} />
    </>
  );
}

test.each(OVERLAYS)("after a %s keyboard and screen reader go on where they were", async (_, Overlay) => {
  await render(<Screen Overlay={Overlay} />);
  const window = page.getByRole("dialog").or(page.getByRole("alertdialog"));
  const closeWindow = async () => {
    await expect.element(window).toHaveAttribute("data-state", "open");
    await userEvent.keyboard("{Escape}");
    await expect.element(window).not.toBeInTheDocument();
  };
  const report = page.getByRole("button", { name: "Report" });
  await userEvent.keyboard("{Tab}{Enter}");
  await closeWindow();
  await expect.element(report).toHaveFocus();
  // As a screen reader presses.
  await userEvent.click(report);
  await closeWindow();
  await expect.element(report).toHaveFocus();

  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(page.getByRole("menuitem")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await closeWindow();
  await expect.element(page.getByRole("button", { name: "More" })).toHaveFocus();
});

test.each([
  [
    "popover",
    <Popover key="popover">
      <PopoverTrigger>Filter</PopoverTrigger>
      <PopoverContent>
        <input aria-label="Kinds" />
      </PopoverContent>
    </Popover>,
  ],
  [
    "drawer",
    <Drawer key="drawer">
      <DrawerTrigger>Filter</DrawerTrigger>
      <DrawerContent>
        <input aria-label="Kinds" />
      </DrawerContent>
    </Drawer>,
  ],
])(
  "a key leads to the first control of a %s, a finger or a screen reader only into it",
  async (_, overlay) => {
    await render(
      <>
        {overlay}
        <button type="button">Next</button>
      </>,
    );
    const trigger = page.getByRole("button", { name: "Filter" });
    const field = page.getByRole("textbox");
    await userEvent.click(trigger);
    await expect.element(field).toBeVisible();
    await new Promise(requestAnimationFrame);
    await expect.element(field).not.toHaveFocus();
    await expect.element(page.getByRole("dialog")).toHaveFocus();
    await userEvent.keyboard("{Escape}");
    await expect.element(field).not.toBeInTheDocument();

    await expect.element(trigger).toHaveFocus();
    await userEvent.keyboard("{Enter}");
    await expect.element(field).toHaveFocus();
    await userEvent.keyboard("{Escape}");
    await expect.element(trigger).toHaveFocus();
  },
);
