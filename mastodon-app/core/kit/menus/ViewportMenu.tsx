import { Menu, type MenuInstance, type MenuProps } from "@szhsin/react-menu";
import { type ComponentChildren, cloneElement, type VNode } from "preact";
import { Children, type RefObject, useSyncExternalStore } from "preact/compat";
import { useRef } from "preact/hooks";
import { isRTL } from "../isRTL.ts";
import { CloseRequests } from "../sheets/useCloseWatcher.ts";
import { getSafeAreaInsets } from "./getSafeAreaInsets.ts";
import { createMenuContainer, giveFocusBack } from "./menuContainer.ts";
import "./menus.css";

export interface ViewportMenuProps extends Omit<MenuProps, "menuButton"> {
  menuButton: VNode;
  instanceRef?: RefObject<MenuInstance>;
}

const getWindowSize = () => `${window.innerWidth}x${window.innerHeight}`;

function subscribeToResize(callback: () => void): () => void {
  window.addEventListener("resize", callback);
  return () => window.removeEventListener("resize", callback);
}

const MIRRORED = { start: "end", center: "center", end: "start" } as const;

/** A button that opens a menu which keeps inside the screen. */
export function ViewportMenu({
  align = "start",
  children,
  containerProps,
  instanceRef,
  menuButton,
  onMenuChange,
  ...props
}: ViewportMenuProps) {
  const size = useSyncExternalStore(subscribeToResize, getWindowSize);
  const ownRef = useRef<MenuInstance>(null);
  const ref = instanceRef ?? ownRef;
  const button = useRef<HTMLElement>(null);
  // Entries that come late make it larger after it has found its place.
  const entries = Children.count(children as ComponentChildren);
  const close = () => ref.current?.closeMenu();
  return (
    <Menu
      portal
      boundingBoxPadding={getSafeAreaInsets()}
      repositionFlag={`${size} ${entries}`}
      unmountOnClose
      overflow="auto"
      {...props}
      align={isRTL() ? MIRRORED[align] : align}
      instanceRef={ref}
      menuButton={cloneElement(menuButton, { ref: button })}
      onMenuChange={(change) => {
        if (!change.open) giveFocusBack(button.current);
        onMenuChange?.(change);
      }}
      containerProps={createMenuContainer(close, containerProps)}
    >
      <CloseRequests onRequest={close} />
      {children}
    </Menu>
  );
}
