/*
 * Draws the bars at the top of pages. `StickyTitlebar` makes the header element, and the other two
 * bars hand their content, classes and border setting down to it. `Titlebar` adds three slots,
 * whose side width travels to the stylesheet as a custom property.
 */
import type { CSSProperties, ReactNode } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Titlebar.css";

interface StickyTitlebarProps {
  children: ReactNode;
  className?: string | undefined;
  /**
   * False leaves the attribute out altogether, since React would write a `data-` attribute as the
   * text "false".
   */
  hideBottomBorder?: boolean;
  style?: CSSProperties;
}

/** Stays at the top of what scrolls below it. */
export function StickyTitlebar({ children, className, hideBottomBorder, style }: StickyTitlebarProps) {
  return (
    <header
      className={joinClasses("titlebar", className)}
      data-borderless={hideBottomBorder || undefined}
      style={style}
    >
      {children}
    </header>
  );
}

/** For a page's title, wherever a bar shows it. */
export const PageTitle = ({ children }: { children: ReactNode }) => (
  <h1 dir="auto" className="titlebar-title">
    {children}
  </h1>
);

export function PrimaryTitlebar(props: { children: ReactNode; hideBottomBorder?: boolean }) {
  // The class stands after the spread, so nothing in `props` can replace it.
  return <StickyTitlebar {...props} className="titlebar-primary" />;
}

interface TitlebarProps {
  left?: ReactNode;
  /**
   * A plain string is wrapped in a `PageTitle`; any other node is drawn as it is and has to bring
   * its own heading.
   */
  center?: ReactNode;
  right?: ReactNode;
  /** The width of the two outer parts, which keeps the middle in the middle. */
  sideWidth?: string | undefined;
  className?: string;
  hideBottomBorder?: boolean;
}

export function Titlebar({
  left,
  center,
  right,
  sideWidth = "3rem",
  className,
  hideBottomBorder,
}: TitlebarProps) {
  // `CSSProperties` knows no custom properties, so the type has to name `--side` itself.
  const style: CSSProperties & Record<"--side", string> = { "--side": sideWidth };
  return (
    <StickyTitlebar
      className={joinClasses("titlebar-slots", className)}
      hideBottomBorder={hideBottomBorder ?? false}
      style={style}
    >
      <div>{left}</div>
      <div className="titlebar-center">
        {typeof center === "string" ? <PageTitle>{center}</PageTitle> : center}
      </div>
      <div>{right}</div>
    </StickyTitlebar>
  );
}
