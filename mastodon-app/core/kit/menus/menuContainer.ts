import type { MenuProps } from "@szhsin/react-menu";

type ContainerProps = NonNullable<MenuProps["containerProps"]>;
type ContainerEvent<Name extends "onClick" | "onKeyDown" | "onMouseDown"> = Parameters<
  NonNullable<ContainerProps[Name]>
>[0];

const isBeside = ({ target, currentTarget }: Event) => target === currentTarget;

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
    onKeyDown(event: ContainerEvent<"onKeyDown">) {
      // Escape doesn't close the sheet too, letters are no shortcuts.
      event.stopPropagation();
      if (event.key === "Escape") event.preventDefault();
      given.onKeyDown?.(event);
    },
  };
}
