import type { ReactNode } from "react";
import "./SectionHeader.css";

interface SectionHeaderProps {
  title: ReactNode;
  /** At its end, a link for instance. */
  action?: ReactNode;
}

/** Stands above one part of a menu or page. */
export const SectionHeader = ({ title, action }: SectionHeaderProps) => (
  <div className="section-header">
    <h2>{title}</h2>
    {action}
  </div>
);
