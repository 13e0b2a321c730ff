import { Label as LabelKit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import { getFieldDirection } from "./getFieldDirection.ts";
import "./TextFields.css";

/** One line of text. */
export function Input({ className, ...props }: ComponentProps<"input">) {
  return <input className={joinClasses("input", className)} {...props} dir={getFieldDirection(props)} />;
}

export function Textarea({ className, ...props }: ComponentProps<"textarea">) {
  return (
    <textarea className={joinClasses("textarea", className)} {...props} dir={getFieldDirection(props)} />
  );
}

export function Label({ className, ...props }: ComponentProps<typeof LabelKit.Root>) {
  return <LabelKit.Root className={joinClasses("label", className)} {...props} />;
}
