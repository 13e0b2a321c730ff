/*
 * Draws one row of the sidebar as a button with an icon and, unless collapsed, a text. Callers
 * pass message keys and the translation happens here.
 */
import type { ComponentProps, ReactNode } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./SidebarItem.css";

/**
 * The button's own title is taken out of the inherited props because here it is required and holds
 * a key, not finished text.
 */
interface SidebarItemProps extends Omit<ComponentProps<"button">, "title"> {
  /** Message keys. The title also stands beside the icon, unless there is a description. */
  title: string;
  description?: string;
  active?: boolean;
  collapse: boolean;
  /** The icon. */
  children: ReactNode;
}

export function SidebarItem({
  title,
  description = title,
  active = false,
  collapse,
  className,
  children,
  ...props
}: SidebarItemProps) {
  const t = useMessages();
  // Collapsed there is no visible text, so the title becomes the accessible name. Remaining props
  // come last and can override what stands above them.
  return (
    <button
      type="button"
      className={joinClasses("sidebar-item", className)}
      title={t(title)}
      aria-label={collapse ? t(title) : undefined}
      aria-current={active ? "page" : undefined}
      data-collapsed={collapse || undefined}
      {...props}
    >
      {children}
      {!collapse && <span>{t(description)}</span>}
    </button>
  );
}
