import { CircleCheck, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import "./Callout.css";

const ICONS = { info: <Info />, success: <CircleCheck />, alert: <TriangleAlert /> };

export interface CalloutProps {
  title: ReactNode;
  content?: ReactNode;
  icon?: ReactNode;
  variant?: keyof typeof ICONS;
}

/** A notice that stands out from the text around it. */
export function Callout({ title, content, variant = "info", icon = ICONS[variant] }: CalloutProps) {
  return (
    <div className="callout" data-variant={variant}>
      <p className="callout-title">
        <span aria-hidden>{icon}</span>
        {title}
      </p>
      {content && <div className="callout-content">{content}</div>}
    </div>
  );
}
