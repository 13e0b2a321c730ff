import type { ComponentProps, ReactNode } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./SettingsBlocks.css";

/** The sections of a settings page, one below the other. */
export function SettingsPageContainer({ className, ...props }: ComponentProps<"div">) {
  return <div className={joinClasses("settings-page", className)} {...props} />;
}

interface SettingsBlockProps {
  title?: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  className?: string;
}

/** Its rows stand in one card. */
export function SettingsSection({ children, ...props }: SettingsBlockProps) {
  return (
    <SettingsGroup {...props}>
      <div className="settings-card">{children}</div>
    </SettingsGroup>
  );
}

/** Its content stands directly under the heading. */
export function SettingsGroup({ title, description, children, className }: SettingsBlockProps) {
  return (
    <section className={className}>
      {title && <h2 className="settings-heading">{title}</h2>}
      {children}
      {description && <p className="settings-note">{description}</p>}
    </section>
  );
}
