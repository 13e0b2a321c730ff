import { ControlledMenu, type ControlledMenuProps } from "@szhsin/react-menu";
import { CloseRequests } from "../sheets/useCloseWatcher.ts";
import { getSafeAreaInsets } from "./getSafeAreaInsets.ts";
import { createMenuContainer, giveFocusBack } from "./menuContainer.ts";
import "./menus.css";

export interface AnchoredMenuProps extends Omit<ControlledMenuProps, "state" | "onClose"> {
  isOpen: boolean;
  onClose: () => void;
}

/** A menu for an element that does something else when it is pressed: a long press or the other button opens it. */
export function AnchoredMenu({ isOpen, onClose, containerProps, children, ...props }: AnchoredMenuProps) {
  function close() {
    const anchor = props.anchorRef && "current" in props.anchorRef ? props.anchorRef.current : null;
    if (anchor instanceof HTMLElement) giveFocusBack(anchor);
    onClose();
  }
  return (
    <ControlledMenu
      portal
      boundingBoxPadding={getSafeAreaInsets()}
      unmountOnClose
      overflow="auto"
      {...props}
      state={isOpen ? "open" : undefined}
      onClose={close}
      containerProps={createMenuContainer(close, containerProps)}
    >
      <CloseRequests onRequest={close} />
      {children}
    </ControlledMenu>
  );
}
