/*
 * Renders menu links to the page of all lists and to each given list, with a badge on exclusive
 * ones. An empty array leaves the first link alone, without a divider, so this can show before the
 * lists have arrived.
 */
import { MenuDivider } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { t } from "../../i18n/t.ts";
import { ListExclusiveBadge } from "../../kit/ListExclusiveBadge.tsx";
import { MenuLink } from "../../kit/menus/MenuLink.tsx";

/** The way to all lists, and to each. */
export function ListsMenuItems({ lists }: { lists: readonly mastodon.v1.List[] }) {
  return (
    <>
      <MenuLink to="/l">{t("All Lists")}</MenuLink>
      {lists.length > 0 && <MenuDivider />}
      {lists.map(({ id, title, exclusive }) => (
        <MenuLink key={id} to={`/l/${id}`}>
          <span>
            {title}
            {exclusive && (
              <>
                {" "}
                <ListExclusiveBadge />
              </>
            )}
          </span>
        </MenuLink>
      ))}
    </>
  );
}
