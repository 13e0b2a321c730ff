import { t } from "../i18n/t.ts";
import { Icon } from "./icons/Icon.tsx";

/** Beside the title of a list whose posts the home timeline leaves out. */
export function ListExclusiveBadge({ insignificant = false }: { insignificant?: boolean }) {
  return (
    <Icon
      icon="filter"
      size="xs"
      class={insignificant ? "list-exclusive-badge insignificant" : "list-exclusive-badge"}
      title={t("Posts on this list are hidden from Home/Following")}
    />
  );
}
