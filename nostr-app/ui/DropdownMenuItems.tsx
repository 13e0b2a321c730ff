import { Check, ChevronRight, Circle } from "lucide-react";
import { DropdownMenu } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "./joinClasses.ts";
import "./DropdownMenuItems.css";

interface InsetProps {
  /** Lines the text up with that of checkbox and radio items. */
  inset?: boolean;
}

export const DropdownMenuSub = DropdownMenu.Sub;

export function DropdownMenuSubTrigger({
  className,
  inset,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.SubTrigger> & InsetProps) {
  return (
    <DropdownMenu.SubTrigger
      className={joinClasses("menu-item", className)}
      data-inset={inset || undefined}
      {...props}
    >
      {children}
      <ChevronRight className="menu-item-chevron" aria-hidden />
    </DropdownMenu.SubTrigger>
  );
}
DropdownMenuSubTrigger.displayName = DropdownMenu.SubTrigger.displayName;

export function DropdownMenuItem({
  className,
  inset,
  ...props
}: ComponentProps<typeof DropdownMenu.Item> & InsetProps) {
  return (
    <DropdownMenu.Item
      className={joinClasses("menu-item", className)}
      data-inset={inset || undefined}
      {...props}
    />
  );
}
DropdownMenuItem.displayName = DropdownMenu.Item.displayName;

export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.CheckboxItem>) {
  return (
    <DropdownMenu.CheckboxItem className={joinClasses("menu-item", className)} data-inset {...props}>
      <DropdownMenu.ItemIndicator className="menu-item-indicator">
        <Check aria-hidden />
      </DropdownMenu.ItemIndicator>
      {children}
    </DropdownMenu.CheckboxItem>
  );
}
DropdownMenuCheckboxItem.displayName = DropdownMenu.CheckboxItem.displayName;

export function DropdownMenuRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.RadioItem>) {
  return (
    <DropdownMenu.RadioItem className={joinClasses("menu-item", className)} data-inset {...props}>
      <DropdownMenu.ItemIndicator className="menu-item-indicator">
        <Circle className="menu-item-dot" aria-hidden />
      </DropdownMenu.ItemIndicator>
      {children}
    </DropdownMenu.RadioItem>
  );
}
DropdownMenuRadioItem.displayName = DropdownMenu.RadioItem.displayName;

export function DropdownMenuLabel({
  className,
  inset,
  ...props
}: ComponentProps<typeof DropdownMenu.Label> & InsetProps) {
  return (
    <DropdownMenu.Label
      className={joinClasses("menu-label", className)}
      data-inset={inset || undefined}
      {...props}
    />
  );
}
DropdownMenuLabel.displayName = DropdownMenu.Label.displayName;

export function DropdownMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof DropdownMenu.Separator>) {
  return <DropdownMenu.Separator className={joinClasses("menu-separator", className)} {...props} />;
}
DropdownMenuSeparator.displayName = DropdownMenu.Separator.displayName;
