import { memoizeAsync } from "../util/memoize.ts";
import { clientApi } from "./clients.ts";

/** Whether a server searches the user's own posts for words. Asked once while the page is open. */
export const supportsSearchFromMe = memoizeAsync(async (instance: string): Promise<boolean> => {
  const { statuses } = await clientApi({ instance }).masto.v2.search.list({
    q: "from:me",
    type: "statuses",
    limit: 1,
  });
  return statuses.length > 0;
});
