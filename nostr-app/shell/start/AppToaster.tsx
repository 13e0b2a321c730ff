import type { CSSProperties } from "react";
import { Toaster, type ToasterProps, toast } from "sonner";
import { useTheme } from "../../providers/contexts/ThemeContext.ts";
import { provideToasts } from "../../providers/toast.ts";
import "./AppToaster.css";

const OFFSET = {
  top: 20,
  left: 20,
  right: 20,
  // Above the bottom bar.
  bottom: "calc(env(safe-area-inset-bottom) + 3.5rem)",
};

const COLORS: CSSProperties & Record<`--${string}`, string> = {
  "--normal-bg": "var(--page)",
  "--normal-text": "var(--ink)",
  "--normal-border": "var(--line)",
  "--success-bg": "var(--page)",
  "--success-text": "var(--good)",
  "--success-border": "var(--line)",
  "--error-bg": "var(--page)",
  "--error-text": "var(--bad)",
  "--error-border": "var(--line)",
  "--warning-bg": "var(--page)",
  "--warning-text": "var(--sats)",
  "--warning-border": "var(--line)",
  "--info-bg": "var(--page)",
  "--info-text": "var(--accent)",
  "--info-border": "var(--line)",
};

provideToasts(toast);

/** The one place where toasts appear. */
export function AppToaster(props: ToasterProps) {
  const { themeSetting } = useTheme();
  return (
    <Toaster
      theme={themeSetting === "pure-black" ? "dark" : themeSetting}
      richColors
      offset={OFFSET}
      mobileOffset={OFFSET}
      style={COLORS}
      {...props}
    />
  );
}
