import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./DrawerRows.css";

/** What one can choose from in a drawer. It scrolls where there is too much. */
export function DrawerRows({ className, ...props }: ComponentProps<"div">) {
  return <div className={joinClasses("drawer-rows", className)} {...props} />;
}

interface DrawerRowProps extends Omit<ComponentProps<"button">, "type"> {
  isDestructive?: boolean | undefined;
}

export function DrawerRow({ className, isDestructive, ...props }: DrawerRowProps) {
  return (
    <button
      type="button"
      className={joinClasses("drawer-row", className)}
      data-destructive={isDestructive || undefined}
      {...props}
    />
  );
}
