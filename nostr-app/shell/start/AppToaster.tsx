import { type CSSProperties, useEffect } from "react";
import { Toaster, type ToasterProps, toast } from "sonner";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useTheme } from "../../providers/contexts/ThemeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { provideToasts } from "../../providers/toast.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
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

/** On a phone toasts lie where menus open, and would cover their first entries. */
function dismissGoodNews(): void {
  for (const shown of toast.getToasts()) {
    if ("type" in shown && shown.type === "success") toast.dismiss(shown.id);
  }
}

/** The one place where toasts appear. */
export function AppToaster(props: ToasterProps) {
  const t = useMessages();
  const { themeSetting } = useTheme();
  const { isSmallScreen } = useScreenSize();
  useEffect(() => (isSmallScreen ? modalManager.listen(dismissGoodNews) : undefined), [isSmallScreen]);
  return (
    <Toaster
      theme={themeSetting === "pure-black" ? "dark" : themeSetting}
      richColors
      offset={OFFSET}
      mobileOffset={OFFSET}
      style={COLORS}
      // Who hears the page would be told in English.
      containerAriaLabel={t("Notifications")}
      toastOptions={{ closeButtonAriaLabel: t("Close") }}
      {...props}
    />
  );
}
