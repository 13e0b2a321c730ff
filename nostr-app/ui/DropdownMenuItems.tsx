/*
 * Gives the rows of a dropdown menu their classes, marks and arrows around the behaviour of a menu
 * kit. Radix is imported here for its types only; each component takes the real part from
 * `MenuKitContext` through `useKit` while drawing, so all must be rendered where that context has
 * a kit. The caller's class is joined to the own one, while other props are spread after the
 * defaults and therefore replace them.
 */
import { Check, ChevronRight, Circle } from "lucide-react";
import type { DropdownMenu } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "./joinClasses.ts";
import { MenuKitContext, useKit } from "./overlays/kits.ts";
import "./DropdownMenuItems.css";

/**
 * Checkbox and radio items don't take this, as they set `data-inset` themselves.
 */
interface InsetProps {
  /** Lines the text up with that of checkbox and radio items. */
  inset?: boolean;
}

/**
 * Adds no class or element of its own; it only fetches the part from the kit, so that callers
 * needn't.
 */
export function DropdownMenuSub(props: ComponentProps<typeof DropdownMenu.Sub>) {
  const { Sub } = useKit(MenuKitContext);
  return <Sub {...props} />;
}

export function DropdownMenuSubTrigger({
  className,
  inset,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.SubTrigger> & InsetProps) {
  const { SubTrigger } = useKit(MenuKitContext);
  // `inset || undefined` leaves the attribute out when false. React would write
  // `data-inset="false"`, which a selector for the bare attribute still matches.
  return (
    <SubTrigger className={joinClasses("menu-item", className)} data-inset={inset || undefined} {...props}>
      {children}
      <ChevronRight className="menu-item-chevron" aria-hidden />
    </SubTrigger>
  );
}

export function DropdownMenuItem({
  className,
  inset,
  ...props
}: ComponentProps<typeof DropdownMenu.Item> & InsetProps) {
  const { Item } = useKit(MenuKitContext);
  return <Item className={joinClasses("menu-item", className)} data-inset={inset || undefined} {...props} />;
}

/**
 * `data-inset` is set whether the item is checked or not. The kit draws the indicator only while
 * checked, so the place of the text must not depend on it.
 */
export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.CheckboxItem>) {
  const { CheckboxItem, ItemIndicator } = useKit(MenuKitContext);
  return (
    <CheckboxItem className={joinClasses("menu-item", className)} data-inset {...props}>
      <ItemIndicator className="menu-item-indicator">
        <Check aria-hidden />
      </ItemIndicator>
      {children}
    </CheckboxItem>
  );
}

/**
 * Must stand in a `RadioGroup` of the same kit, whose value decides which item shows the dot.
 */
export function DropdownMenuRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.RadioItem>) {
  const { ItemIndicator, RadioItem } = useKit(MenuKitContext);
  return (
    <RadioItem className={joinClasses("menu-item", className)} data-inset {...props}>
      <ItemIndicator className="menu-item-indicator">
        <Circle className="menu-item-dot" aria-hidden />
      </ItemIndicator>
      {children}
    </RadioItem>
  );
}

/**
 * Takes `inset` so that a heading can line up with checkbox or radio items below it.
 */
export function DropdownMenuLabel({
  className,
  inset,
  ...props
}: ComponentProps<typeof DropdownMenu.Label> & InsetProps) {
  const { Label } = useKit(MenuKitContext);
  return (
    <Label className={joinClasses("menu-label", className)} data-inset={inset || undefined} {...props} />
  );
}

export function DropdownMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof DropdownMenu.Separator>) {
  const { Separator } = useKit(MenuKitContext);
  return <Separator className={joinClasses("menu-separator", className)} {...props} />;
}
