import { type MenuInstance, SubMenu, type SubMenuProps } from "@szhsin/react-menu";
import { useLayoutEffect, useRef, useState } from "preact/hooks";

const SHIFT_BELOW = 8;

type ItemProps = NonNullable<SubMenuProps["itemProps"]>;
type ItemPointerEvent = Parameters<NonNullable<ItemProps["onPointerMove"]>>[0];

/** A submenu that opens below its item where there is no room beside it, and by touch, which knows no hovering. */
export function DirectionalSubMenu({ direction, shift, itemProps, ...props }: SubMenuProps) {
  const item = useRef<HTMLElement>(null);
  const menu = useRef<MenuInstance>(null);
  const [isWide, setIsWide] = useState(false);

  // Measured anew when the caller wants another place.
  useLayoutEffect(() => {
    setIsWide((item.current?.offsetWidth ?? 0) > window.innerWidth / 2);
  }, [direction, shift]);

  function openByTouch({ pointerType }: ItemPointerEvent) {
    if (pointerType === "touch") menu.current?.openMenu();
  }

  return (
    <SubMenu
      instanceRef={menu}
      {...props}
      direction={isWide ? "bottom" : direction}
      shift={isWide ? (shift ?? SHIFT_BELOW) : shift}
      itemProps={{
        ref: item,
        onPointerMove: openByTouch,
        onPointerLeave: openByTouch,
        ...itemProps,
      }}
    />
  );
}
