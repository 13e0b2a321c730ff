/*
 * Draws one open menu with a row of nearly every kind and checks what only a browser can tell:
 * positions, computed colours and presses. The wrappers get their parts from `MenuKitContext`, so
 * `Menu` provides the Radix kit there and uses the same kit directly for the root, trigger,
 * content and radio group. Each test renders its own menu, and the layout test does so once for
 * each writing direction.
 */
import { DropdownMenu } from "radix-ui";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import {
  DropdownMenuCheckboxItem,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubTrigger,
} from "./DropdownMenuItems.tsx";
import { MenuKitContext } from "./overlays/kits.ts";
import "./tokens.css";

/**
 * Given to the disabled row alone, so any call means that this row was pressed.
 */
const onSelect = vi.fn();

/**
 * `open` is fixed and has no change handler, so the menu stands there without a press on its
 * trigger. The direction goes both to the element, for the styles, and to the Radix root, for its
 * behaviour.
 */
function Menu({ dir }: { dir: "ltr" | "rtl" }) {
  return (
    <div dir={dir}>
      <MenuKitContext value={DropdownMenu}>
        <DropdownMenu.Root open dir={dir} modal={false}>
          <DropdownMenu.Trigger>Open</DropdownMenu.Trigger>
          <DropdownMenu.Content style={{ width: 240, background: "var(--page)", padding: 4 }}>
            <DropdownMenuLabel>Show</DropdownMenuLabel>
            <DropdownMenuCheckboxItem checked>
              <span>Notes</span>
            </DropdownMenuCheckboxItem>
            <DropdownMenuCheckboxItem>
              <span>Replies</span>
            </DropdownMenuCheckboxItem>
            <DropdownMenuSeparator />
            <DropdownMenu.RadioGroup value="light">
              <DropdownMenuRadioItem value="light">Light</DropdownMenuRadioItem>
            </DropdownMenu.RadioGroup>
            <DropdownMenuSub>
              <DropdownMenuSubTrigger inset>More</DropdownMenuSubTrigger>
            </DropdownMenuSub>
            <DropdownMenuItem data-destructive>Logout</DropdownMenuItem>
            <DropdownMenuItem disabled onSelect={onSelect}>
              Delete
            </DropdownMenuItem>
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      </MenuKitContext>
    </div>
  );
}

/**
 * Measures the element that holds the text. The checkbox labels are wrapped in spans so that this
 * is the box of the text and not of the whole row.
 */
const getBox = (text: string) => page.getByText(text, { exact: true }).element().getBoundingClientRect();

test.each(["ltr", "rtl"] as const)(
  "checked and other rows line up, marks stand at the start (%s)",
  async (dir) => {
    await render(<Menu dir={dir} />);
    // Texts of different length share only the edge at which they start: the left one in ltr, the
    // right one in rtl.
    const side = dir === "ltr" ? "left" : "right";
    expect(getBox("Notes")[side]).toBe(getBox("Replies")[side]);
    const mark = page.getByRole("menuitemcheckbox", { name: "Notes" }).element().querySelector("svg");
    const markBox = mark?.getBoundingClientRect();
    // The sign tells the side: a mark at 10 beside a text at 40 gives -1, which is right for ltr;
    // in rtl the mark has the larger value and gives 1.
    expect(Math.sign((markBox?.left ?? 0) - getBox("Notes").left)).toBe(dir === "ltr" ? -1 : 1);
    const chevron = page.getByRole("menuitem", { name: "More" }).element().querySelector("svg");
    // The arrow of the submenu is mirrored in rtl by a horizontal scale of -1; "none" is the
    // computed value where no scale is set.
    expect(chevron && getComputedStyle(chevron).scale).toBe(dir === "ltr" ? "none" : "-1 1");
  },
);

test("what ends something stays red under the pointer", async () => {
  await render(<Menu dir="ltr" />);
  const row = page.getByRole("menuitem", { name: "Logout" });
  // The computed style is a live object, so the colour is taken out as a string before the pointer
  // changes the row.
  const { color } = getComputedStyle(row.element());
  // Without a difference from an ordinary row, an unchanged colour below would prove nothing.
  expect(color).not.toBe(getComputedStyle(page.getByRole("menuitem", { name: "More" }).element()).color);
  await userEvent.hover(row);
  // Waits until Radix has marked the row, so that the colour is read in the highlighted state.
  await expect.element(row).toHaveAttribute("data-highlighted");
  expect(getComputedStyle(row.element()).color).toBe(color);
});

test("a disabled row can't be pressed", async () => {
  await render(<Menu dir="ltr" />);
  // `force` skips the wait for the row to become clickable and sends the press to it although it
  // is disabled.
  await userEvent.click(page.getByRole("menuitem", { name: "Delete" }), { force: true });
  expect(onSelect).not.toHaveBeenCalled();
});
