import type { MenuProps } from "@szhsin/react-menu";

type ContainerProps = NonNullable<MenuProps["containerProps"]>;
type ContainerEvent<Name extends "onClick" | "onKeyDown" | "onMouseDown"> = Parameters<
  NonNullable<ContainerProps[Name]>
>[0];

const isBeside = ({ target, currentTarget }: Event) => target === currentTarget;

/** A menu that closes takes the focus with it, unless the chosen entry has moved it elsewhere. */
export function giveFocusBack(opener: HTMLElement | null | undefined): void {
  if (document.activeElement?.closest(".szh-menu-container")) opener?.focus({ preventScroll: true });
}

/** What all menus have around them: a press beside the menu closes it and does nothing else, and keys mean it alone. */
export function createMenuContainer(close: () => void, given: ContainerProps = {}): ContainerProps {
  return {
    ...given,
    onClick(event: ContainerEvent<"onClick">) {
      event.stopPropagation();
      if (isBeside(event)) close();
      given.onClick?.(event);
    },
    onMouseDown(event: ContainerEvent<"onMouseDown">) {
      // The menu would lose the focus and be gone before the click, which would then hit the page beneath.
      if (isBeside(event)) event.preventDefault();
      given.onMouseDown?.(event);
    },
    onKeyDownCapture(event: ContainerEvent<"onKeyDown">) {
      // The key that opened a question is still held, and would answer it.
      if (!event.repeat || (event.key !== "Enter" && event.key !== " ")) return;
      event.preventDefault();
      event.stopPropagation();
    },
    onKeyDown(event: ContainerEvent<"onKeyDown">) {
      // Escape doesn't close the sheet too, letters are no shortcuts.
      event.stopPropagation();
      if (event.key === "Escape") event.preventDefault();
      given.onKeyDown?.(event);
    },
  };
}
