import { Menu, type MenuInstance, type MenuProps } from "@szhsin/react-menu";
import { type RefObject, useSyncExternalStore } from "preact/compat";
import { useRef } from "preact/hooks";
import { isRTL } from "../isRTL.ts";
import { getSafeAreaInsets } from "./getSafeAreaInsets.ts";
import "./menus.css";

export interface ViewportMenuProps extends MenuProps {
  instanceRef?: RefObject<MenuInstance>;
}

const getWindowSize = () => `${window.innerWidth}x${window.innerHeight}`;

function subscribeToResize(callback: () => void): () => void {
  window.addEventListener("resize", callback);
  return () => window.removeEventListener("resize", callback);
}

const MIRRORED = { start: "end", center: "center", end: "start" } as const;

type ContainerProps = NonNullable<MenuProps["containerProps"]>;
type ContainerEvent<Name extends "onClick" | "onKeyDown" | "onMouseDown"> = Parameters<
  NonNullable<ContainerProps[Name]>
>[0];

/** A button that opens a menu which keeps inside the screen. A press beside the menu closes it and does nothing else. */
export function ViewportMenu({ align = "start", containerProps, instanceRef, ...props }: ViewportMenuProps) {
  const size = useSyncExternalStore(subscribeToResize, getWindowSize);
  const ownRef = useRef<MenuInstance>(null);
  const ref = instanceRef ?? ownRef;

  const isBeside = ({ target, currentTarget }: Event) => target === currentTarget;

  function handleClick(event: ContainerEvent<"onClick">) {
    event.stopPropagation();
    if (isBeside(event)) ref.current?.closeMenu();
    containerProps?.onClick?.(event);
  }

  function handleMouseDown(event: ContainerEvent<"onMouseDown">) {
    // The menu would lose the focus and be gone before the click, which would then hit the page beneath.
    if (isBeside(event)) event.preventDefault();
    containerProps?.onMouseDown?.(event);
  }

  function handleKeyDown(event: ContainerEvent<"onKeyDown">) {
    // Keys mean the menu alone: Escape doesn't close the sheet too, letters are no shortcuts.
    event.stopPropagation();
    if (event.key === "Escape") event.preventDefault();
    containerProps?.onKeyDown?.(event);
  }

  return (
    <Menu
      portal
      boundingBoxPadding={getSafeAreaInsets()}
      repositionFlag={size}
      unmountOnClose
      {...props}
      align={isRTL() ? MIRRORED[align] : align}
      instanceRef={ref}
      containerProps={{
        ...containerProps,
        onClick: handleClick,
        onMouseDown: handleMouseDown,
        onKeyDown: handleKeyDown,
      }}
    />
  );
}
