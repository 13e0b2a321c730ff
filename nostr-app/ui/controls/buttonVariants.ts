import "./Button.css";

export type ButtonVariant =
  | "default"
  | "destructive"
  | "outline"
  | "secondary"
  | "secondary-2"
  | "ghost"
  | "toggle"
  | "ghost-destructive"
  | "link";
export type ButtonSize = "default" | "sm" | "lg" | "icon" | "titlebar-icon";

export interface ButtonLook {
  variant?: ButtonVariant | undefined;
  size?: ButtonSize | undefined;
}

/** The classes that make any element look like a button. */
export function buttonVariants({ variant = "default", size = "default" }: ButtonLook = {}): string {
  return `button button-${variant} button-size-${size}`;
}
