import type { ButtonHTMLAttributes } from "preact";
import { forwardRef } from "preact/compat";
import { Icon, type IconSize } from "../../core/kit/icons/Icon.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";

type Pair = string | readonly [unchecked: string, checked: string];

export interface StatusButtonProps
  extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, "title" | "size" | "class" | "onClick"> {
  icon: string;
  title: Pair;
  alt: Pair;
  checked?: boolean;
  count?: number;
  extraCount?: number;
  class?: string;
  size?: "s";
  iconSize?: IconSize;
  onClick?: (event: MouseEvent) => void;
}

const choose = (pair: Pair, checked: boolean) => (typeof pair === "string" ? pair : pair[checked ? 1 : 0]);

export const StatusButton = forwardRef<HTMLButtonElement, StatusButtonProps>(
  (
    {
      icon,
      title,
      alt,
      checked = false,
      count = 0,
      extraCount = 0,
      class: className,
      size,
      iconSize = "l",
      onClick,
      ...rest
    },
    ref,
  ) => {
    const counts = [count, extraCount].filter((one) => one > 0);
    return (
      <button
        type="button"
        {...rest}
        ref={ref}
        title={choose(title, checked)}
        aria-pressed={typeof title === "string" ? undefined : checked}
        class={["status-button", size && "small", checked && "checked", className].filter(Boolean).join(" ")}
        onClick={(event) => {
          if (!onClick) return;
          event.preventDefault();
          event.stopPropagation();
          onClick(event);
        }}
      >
        <Icon icon={icon} size={size ? "m" : iconSize} alt={choose(alt, checked)} />
        {counts.length > 0 && (
          <span title={counts.join(" + ")}>{counts.map((one) => shortenNumber(one)).join("+")}</span>
        )}
      </button>
    );
  },
);
