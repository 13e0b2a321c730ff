import type { ComponentChildren } from "preact";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import "./PlainPage.css";

export interface PlainPageProps {
  id: string;
  title: string;
  /** What stands at the end of the header */
  headerEnd?: ComponentChildren;
  isLoading?: boolean;
  children: ComponentChildren;
}

/** A page with a header and no timeline: lists, filters, scheduled posts. */
export const PlainPage = ({ id, title, headerEnd, isLoading, children }: PlainPageProps) => (
  <div id={id} class="deck-container" tabIndex={-1}>
    <div class="timeline-deck deck">
      <header class={`deck-head${isLoading ? " loading" : ""}`}>
        <div>
          <NavMenu />
          <Link to="/" class="icon-btn">
            <Icon icon="home" size="l" alt={t("Home")} />
          </Link>
        </div>
        <h1>{title}</h1>
        <div>{headerEnd}</div>
      </header>
      {children}
    </div>
  </div>
);
