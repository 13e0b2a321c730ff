import { ControlledMenu, type ControlledMenuProps } from "@szhsin/react-menu";
import { useRef } from "preact/hooks";
import { isRTL } from "../../core/kit/isRTL.ts";
import { getSafeAreaInsets } from "../../core/kit/menus/getSafeAreaInsets.ts";
import { createMenuContainer } from "../../core/kit/menus/menuContainer.ts";
import { CloseRequests } from "../../core/kit/sheets/useCloseWatcher.ts";
import { PostMenuItems, type PostMenuItemsProps } from "./menu/PostMenuItems.tsx";
import { type ActedPost, createPostActions } from "./postActions.ts";

type PostMenuProps = Omit<PostMenuItemsProps, "actions"> &
  ActedPost &
  Pick<ControlledMenuProps, "anchorPoint" | "anchorRef" | "onClose"> & {
    /** A finger still rests on the post. */
    isOpenedByHolding?: boolean;
  };

/** The same entries wherever the menu was asked for: at the pointer, or under a button. */
export function PostMenu({ anchorPoint, anchorRef, onClose, isOpenedByHolding, ...items }: PostMenuProps) {
  // The click that comes when the finger lifts means nothing, whatever lies under it by now.
  const isHeld = useRef(isOpenedByHolding);
  const close = () => onClose?.({ reason: "click" });
  return (
    <ControlledMenu
      state="open"
      portal
      anchorPoint={anchorPoint}
      anchorRef={anchorRef}
      align={anchorPoint || isRTL() ? "start" : "end"}
      direction={anchorPoint ? "right" : "bottom"}
      gap={anchorPoint ? 0 : 4}
      overflow="auto"
      boundingBoxPadding={getSafeAreaInsets()}
      onClose={onClose}
      containerProps={createMenuContainer(close, {
        onPointerDown: () => {
          isHeld.current = false;
        },
        onClickCapture(event: MouseEvent) {
          if (!isHeld.current) return;
          isHeld.current = false;
          event.preventDefault();
          event.stopPropagation();
        },
      })}
    >
      <CloseRequests onRequest={close} />
      <PostMenuItems {...items} actions={createPostActions(items)} />
    </ControlledMenu>
  );
}
