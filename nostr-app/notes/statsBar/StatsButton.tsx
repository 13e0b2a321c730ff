import type { ComponentProps, ReactNode } from "react";
import { keepFocusWhileBusy } from "../../ui/controls/keepFocusWhileBusy.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import "./StatsButton.css";

interface StatsButtonProps extends Omit<ComponentProps<"button">, "title" | "type"> {
  title: string;
  icon: ReactNode;
  /** Stands beside the icon; nothing for an empty text. */
  count?: number | string;
  /** The user has done it already. */
  isOn?: boolean;
  isBusy?: boolean;
}

/** One button of the bar under a note. */
export function StatsButton({
  title,
  icon,
  count = "",
  isOn = false,
  isBusy = false,
  className,
  ...props
}: StatsButtonProps) {
  return (
    <button
      type="button"
      className={joinClasses("stats-button", className)}
      title={title}
      aria-label={count === "" ? title : `${title}: ${count}`}
      data-on={isOn || undefined}
      {...keepFocusWhileBusy({ "aria-busy": isBusy, ...props })}
    >
      {isBusy ? <Spinner /> : icon}
      {count !== "" && <span data-live>{count}</span>}
    </button>
  );
}
