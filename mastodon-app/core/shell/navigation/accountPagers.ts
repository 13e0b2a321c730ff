import type { mastodon } from "masto";
import { clientApi } from "../../api/clients.ts";
import { PlacePaginator } from "../../api/paginator.ts";
import { t } from "../../i18n/t.ts";
import { states } from "../../state/states.ts";

interface Pages {
  next(): Promise<{ value?: mastodon.v1.Account[]; done?: boolean }>;
}

const PAGE_SIZE = 80;

/** Reads a list page by page; the first load begins anew. */
function createPager(open: () => Pages) {
  let pages: Pages | undefined;
  return (isFirst?: boolean) => {
    if (isFirst || !pages) pages = open();
    return pages.next();
  };
}

const readMuted = createPager(() => {
  const { masto } = clientApi();
  return new PlacePaginator((params) => masto.v1.mutes.list.$raw(params), { limit: PAGE_SIZE });
});
const readBlocked = createPager(() => {
  const { masto } = clientApi();
  return new PlacePaginator((params) => masto.v1.blocks.list.$raw(params), { limit: PAGE_SIZE });
});

export function showMutedUsers(): void {
  states.showGenericAccounts = {
    id: "mute",
    heading: t("Muted users"),
    fetchAccounts: readMuted,
    excludeRelationshipAttrs: ["muting"],
  };
}

export function showBlockedUsers(): void {
  states.showGenericAccounts = {
    id: "block",
    heading: t("Blocked users"),
    fetchAccounts: readBlocked,
    excludeRelationshipAttrs: ["blocking"],
  };
}
