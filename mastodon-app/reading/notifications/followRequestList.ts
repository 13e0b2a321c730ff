import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { createPlacePages } from "../lists/createPlacePages.ts";
import { PagedList } from "../lists/PagedList.ts";

const PAGE_SIZE = 80;

/** Who waits to be let in, and how many they are: the server gives them page by page. */
export class FollowRequestList extends PagedList<mastodon.v1.Account> {
  #known = 0;

  constructor() {
    const { followRequests, accounts } = clientApi().masto.v1;
    const fetchPage = createPlacePages(followRequests.list.$raw, PAGE_SIZE);
    super({
      fetchItems: async (isFirst) => {
        const page = await fetchPage(isFirst);
        if (isFirst && !page.isLast) {
          const own = await accounts.verifyCredentials().then(undefined, () => undefined);
          this.#known = Number(own?.source?.followRequestsCount) || 0;
        }
        return page;
      },
    });
  }

  get count(): number {
    const { entries, hasMore } = this.state;
    return hasMore ? Math.max(this.#known, entries.length) : entries.length;
  }
}
