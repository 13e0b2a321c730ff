import type { ComponentProps } from "react";
import { joinClasses } from "./joinClasses.ts";
import "./Skeleton.css";

/** Stands in the place and size of what is still loading. */
export function Skeleton({ className, ...props }: ComponentProps<"div">) {
  return <div className={joinClasses("skeleton", className)} {...props} />;
}
