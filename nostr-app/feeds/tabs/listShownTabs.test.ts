/*
 * Runs `listShownTabs` on the default tabs with some of them hidden: with the 24h tab, without it,
 * and with all others hidden, where the first one comes back.
 */
import { expect, test } from "vitest";
import { DEFAULT_FEED_TABS } from "../../services/constants/tabs.ts";
import { listShownTabs } from "./listShownTabs.ts";

test.each([
  [["posts"], false, ["postsAndReplies", "24h", "articles"]],
  [["posts"], true, ["postsAndReplies", "articles"]],
  [["posts", "postsAndReplies", "articles"], true, ["posts"]],
])("without the tabs %j, and without people: %s, a feed has %j", (hiddenIds, is24hLeftOut, shownIds) => {
  const tabs = DEFAULT_FEED_TABS.map((tab) => ({ ...tab, hidden: hiddenIds.includes(tab.id) }));
  expect(listShownTabs(tabs, is24hLeftOut).map(({ id }) => id)).toEqual(shownIds);
});
