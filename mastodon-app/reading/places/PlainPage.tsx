import type { ComponentChildren } from "preact";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import "../timeline/Timeline.css";
import "./PlainPage.css";

export interface PlainPageProps {
  id: string;
  title: ComponentChildren;
  /** In place of the way home; `false` for nothing */
  headerStart?: ComponentChildren;
  /** What stands at the end of the header */
  headerEnd?: ComponentChildren;
  isLoading?: boolean;
  children: ComponentChildren;
}

/** A page with a header and no timeline: lists, filters, scheduled posts. */
export const PlainPage = ({ id, title, headerStart, headerEnd, isLoading, children }: PlainPageProps) => (
  <div id={id} class="deck-container" tabIndex={-1}>
    <div class="timeline-deck deck">
      <header class={`deck-head${isLoading ? " loading" : ""}`}>
        <div>
          <NavMenu />
          {headerStart ?? (
            <Link to="/" class="icon-btn">
              <Icon icon="home" size="l" alt={t("Home")} />
            </Link>
          )}
        </div>
        <h1>{title}</h1>
        <div>{headerEnd}</div>
      </header>
      {children}
    </div>
  </div>
);
