import type { ComponentChildren } from "preact";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { keepUnselected } from "./keepUnselected.ts";
import "./Timeline.css";

export interface DeckHeadProps {
  title?: ComponentChildren;
  /** In place of the way home; `false` for nothing */
  start?: ComponentChildren;
  end?: ComponentChildren;
  isLoading?: boolean;
  isHidden?: boolean;
  /** Pressed beside its buttons */
  onPress?: () => void;
  onDoublePress?: () => void;
  /** What hangs from it, such as the button for news */
  children?: ComponentChildren;
}

const isBesideControls = ({ target }: Event) => target instanceof Element && !target.closest("a, button");

/** The upper edge of every page. */
export const DeckHead = ({
  title,
  start,
  end,
  children,
  onPress,
  onDoublePress,
  ...props
}: DeckHeadProps) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the same is reached by keys
  <header
    class={`deck-head${props.isLoading ? " loading" : ""}`}
    hidden={props.isHidden}
    onMouseDown={keepUnselected}
    onClick={(event) => isBesideControls(event) && onPress?.()}
    onDblClick={(event) => isBesideControls(event) && onDoublePress?.()}
  >
    <div>
      <NavMenu />
      {start === undefined ? (
        <Link to="/" class="icon-btn">
          <Icon icon="home" size="l" alt={t("Home")} />
        </Link>
      ) : (
        start
      )}
    </div>
    {title ?? <span />}
    <div>{end}</div>
    {children}
  </header>
);
