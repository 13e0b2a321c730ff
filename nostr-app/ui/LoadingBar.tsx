import { joinClasses } from "./joinClasses.ts";
import "./LoadingBar.css";

/** Shimmers at the top of a list while it loads. */
export const LoadingBar = ({ className }: { className?: string }) => (
  <div className={joinClasses("loading-bar", className)} />
);
