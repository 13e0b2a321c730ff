import Fuse from "fuse.js";
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { memoizeAsync } from "../../core/util/memoize.ts";

export type CustomEmoji = mastodon.v1.CustomEmoji;

export interface CustomEmojis {
  list: CustomEmoji[];
  search: Fuse<CustomEmoji>;
}

const MEMO_MS = 30 * 60_000;

/** The emoji that a server offers to choose from. */
export const getCustomEmojis = memoizeAsync(
  async (instance: string): Promise<CustomEmojis> => {
    const emojis = await clientApi({ instance }).masto.v1.customEmojis.list();
    // Some servers don't say whether they offer one: then they do.
    const list = emojis.filter(
      ({ shortcode, url, visibleInPicker }) => shortcode && url && visibleInPicker !== false,
    );
    return { list, search: new Fuse(list, { keys: ["shortcode"], findAllMatches: true }) };
  },
  { expires: MEMO_MS },
);
