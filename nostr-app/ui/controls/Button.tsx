/*
 * Applies one button look either to a real button or, with `asChild`, to the caller's single
 * child.
 */
import { Slot } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import { type ButtonLook, buttonVariants } from "./buttonVariants.ts";
import { keepFocusWhileBusy } from "./keepFocusWhileBusy.ts";

interface ButtonProps extends ComponentProps<"button">, ButtonLook {
  /** Dresses the single child, a link for instance, in place of a button. */
  asChild?: boolean;
}

export function Button({ variant, size, asChild = false, className, type, ...props }: ButtonProps) {
  const look = joinClasses(buttonVariants({ variant, size }), className);
  // The default type "button" keeps a press from submitting a surrounding form. `type` isn't
  // passed on to a child, which may be a link.
  return asChild ? (
    <Slot.Root className={look} {...props} />
  ) : (
    <button type={type ?? "button"} className={look} {...keepFocusWhileBusy(props)} />
  );
}
