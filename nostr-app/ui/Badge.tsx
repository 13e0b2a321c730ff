/*
 * Draws a label as two nested spans: the outer takes the caller's class and the variant as
 * `data-variant`, the inner holds the text.
 */
import type { ReactNode } from "react";
import { joinClasses } from "./joinClasses.ts";
import "./Badge.css";

interface BadgeProps {
  variant?: "default" | "secondary" | "destructive" | "outline";
  className?: string;
  children?: ReactNode;
}

/** A short label of its own within a line. */
export const Badge = ({ variant = "default", className, children }: BadgeProps) => (
  <span className={joinClasses("badge", className)} data-variant={variant}>
    <span className="badge-text">{children}</span>
  </span>
);
