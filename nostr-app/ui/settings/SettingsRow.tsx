import { ChevronRight } from "lucide-react";
import type { ComponentProps, KeyboardEvent, ReactNode } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./SettingsBlocks.css";

interface SettingsRowProps extends Omit<ComponentProps<"div">, "title"> {
  icon?: ReactNode;
  title?: ReactNode;
  description?: ReactNode;
  /** The id of the control that a press on the text acts on. */
  htmlFor?: string;
  control?: ReactNode;
  /** An arrow at the end: the row opens something. */
  chevron?: boolean;
  trailing?: ReactNode;
  /** "stacked" shows the children below the text, "inline" the control beside it. */
  layout?: "inline" | "stacked";
  destructive?: boolean;
  disabled?: boolean;
  /** For a row that opens something without a handler of its own. */
  clickable?: boolean;
}

function RowLabel({ icon, title, description, htmlFor, destructive }: SettingsRowProps) {
  const content = (
    <>
      {icon && <span className="settings-row-icon">{icon}</span>}
      <span className="settings-row-text">
        {title && (
          <span className="settings-row-title" data-destructive={destructive || undefined}>
            {title}
          </span>
        )}
        {description && <div className="settings-row-description">{description}</div>}
      </span>
    </>
  );
  return htmlFor === undefined ? (
    <div className="settings-row-label">{content}</div>
  ) : (
    <label className="settings-row-label" htmlFor={htmlFor}>
      {content}
    </label>
  );
}

/** The keys that press a button, for a row that is one. */
function pressByKey(event: KeyboardEvent<HTMLElement>): void {
  if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
  event.preventDefault();
  event.currentTarget.click();
}

export function SettingsRow(props: SettingsRowProps) {
  const {
    icon,
    title,
    description,
    htmlFor,
    control,
    onClick,
    chevron = false,
    trailing,
    layout = "inline",
    children,
    className,
    destructive,
    disabled = false,
    clickable = false,
    ...attributes
  } = props;
  const isInteractive = (clickable || onClick !== undefined) && !disabled;
  const hasLabel = Boolean(title || description || icon || htmlFor !== undefined);
  const buttonProps = isInteractive
    ? { role: "button", tabIndex: 0, onClick, onKeyDown: pressByKey, "data-interactive": true }
    : {};

  return (
    <div
      className={joinClasses("settings-row", className)}
      data-layout={layout}
      aria-disabled={disabled}
      {...buttonProps}
      {...attributes}
    >
      {(layout === "inline" || hasLabel) && <RowLabel {...props} />}
      {layout === "stacked" ? (
        children
      ) : (
        <>
          {trailing && <span className="settings-row-trailing">{trailing}</span>}
          {control}
          {chevron && <ChevronRight className="settings-row-chevron" aria-hidden />}
        </>
      )}
    </div>
  );
}
