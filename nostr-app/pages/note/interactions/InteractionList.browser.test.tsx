/*
 * Checks which text an empty interaction list shows for a given state of its stats: the connection
 * hint while no update time is set, the empty text once there is one.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { StuffStats } from "../../../notes/stats/stuffStats.ts";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { InteractionList } from "./InteractionList.tsx";

// `isSilent` matters only while `updatedAt` is missing: the second row has both and still gets the
// empty text.
test.each<[string, StuffStats]>([
  ["Try again later or check your connection", { isSilent: true }],
  ["No reactions yet", { isSilent: true, updatedAt: 1 }],
  ["No reactions yet", { isSilent: false, updatedAt: 1 }],
])("%s: %j", async (text, stats) => {
  await render(
    <InteractionList
      stats={stats}
      items={[]}
      getKey={String}
      row={String}
      endText="No more reactions"
      emptyText="No reactions yet"
    />,
    { wrapper: createTestProviders().wrapper },
  );
  await expect.element(page.getByText(text)).toBeVisible();
});
