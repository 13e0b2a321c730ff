import type { ComponentChildren } from "preact";
import { t } from "../../i18n/t.ts";
import { Icon } from "../icons/Icon.tsx";
import { ViewportMenu } from "./ViewportMenu.tsx";

/** What else a page offers, behind the button at the end of its header. */
export const MoreMenu = ({ children }: { children: ComponentChildren }) => (
  <ViewportMenu
    align="end"
    overflow="auto"
    menuButton={
      <button type="button" class="icon-btn">
        <Icon icon="more" size="l" alt={t("More")} />
      </button>
    }
  >
    {children}
  </ViewportMenu>
);
