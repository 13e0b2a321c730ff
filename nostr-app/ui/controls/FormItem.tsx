import type { ReactNode } from "react";
import "./FormItem.css";

/** A label above its control. */
export const FormItem = ({ children }: { children: ReactNode }) => (
  <div className="form-item">{children}</div>
);
