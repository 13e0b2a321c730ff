import type { ReactNode } from "react";
import "./Notice.css";

interface NoticeProps {
  icon: ReactNode;
  title: string;
  text?: string;
  children?: ReactNode;
}

/** Says in the middle of a page what is the matter, and what one can do. */
export function Notice({ icon, title, text, children }: NoticeProps) {
  return (
    <section className="dm-notice">
      <span className="dm-notice-icon" aria-hidden>
        {icon}
      </span>
      <h2>{title}</h2>
      {text && <p>{text}</p>}
      {children}
    </section>
  );
}
