import { Slider as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Slider.css";

interface SliderProps extends ComponentProps<typeof Kit.Root> {
  /** It then shows only while the keyboard moves it. */
  hideThumb?: boolean;
  /** The track gets thicker while a pointer is on it. */
  enableHoverAnimation?: boolean;
}

export function Slider({
  hideThumb = false,
  enableHoverAnimation = false,
  className,
  "aria-label": label,
  "aria-labelledby": labelledBy,
  ...props
}: SliderProps) {
  const values = props.value ?? props.defaultValue ?? [0];
  return (
    // A drawer must not close while somebody slides.
    <Kit.Root
      className={joinClasses("slider", className)}
      data-grows={enableHoverAnimation || undefined}
      data-drawer-swipe-lock
      {...props}
    >
      <Kit.Track className="slider-track">
        <Kit.Range className="slider-range" />
      </Kit.Track>
      {values.map((_, index) => (
        <Kit.Thumb
          // biome-ignore lint/suspicious/noArrayIndexKey: thumbs are told apart by their place only
          key={index}
          className="slider-thumb"
          data-hidden={hideThumb || undefined}
          aria-label={label}
          aria-labelledby={labelledBy}
        />
      ))}
    </Kit.Root>
  );
}
