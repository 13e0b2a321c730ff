import type { ComponentProps, MouseEvent } from "react";

type ButtonProps = ComponentProps<"button">;

/**
 * For a button that is disabled while its work runs: it takes no press then, but keeps the focus, and can get it back
 * from a window that it has opened. With `disabled` alone the keyboard would begin again at the top of the page.
 */
export function keepFocusWhileBusy(props: ButtonProps): ButtonProps {
  if (!props.disabled || !props["aria-busy"]) return props;
  return {
    ...props,
    disabled: false,
    "aria-disabled": true,
    onClick: (event: MouseEvent) => event.preventDefault(),
    onPointerDown: undefined,
    onKeyDown: undefined,
  };
}
