/*
 * Offers two buttons that close the page on top, one with the title inside a heading and one with
 * the icon alone.
 */
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import { useSecondaryPage } from "./SecondaryPageContext.ts";
import "./Titlebar.css";

/** Closes the page. With its title, which is pressed more easily. */
export function BackButton({ children }: { children?: ReactNode }) {
  const t = useMessages();
  const { pop } = useSecondaryPage();
  // The handler is wrapped because `pop` takes an optional count, and would otherwise receive the
  // click event as one.
  return (
    <h1 className="titlebar-back">
      <Button variant="ghost" size="titlebar-icon" title={t("back")} onClick={() => pop()}>
        <ChevronLeft role="img" aria-label={t("back")} />
        <span dir="auto" className="titlebar-title">
          {children}
        </span>
      </Button>
    </h1>
  );
}

/**
 * The icon is hidden from screen readers here, so the button itself carries the label.
 */
export function BackIconButton() {
  const t = useMessages();
  const { pop } = useSecondaryPage();
  return (
    <Button
      variant="ghost"
      size="titlebar-icon"
      className="titlebar-back-icon"
      title={t("back")}
      aria-label={t("back")}
      onClick={() => pop()}
    >
      <ChevronLeft aria-hidden />
    </Button>
  );
}
