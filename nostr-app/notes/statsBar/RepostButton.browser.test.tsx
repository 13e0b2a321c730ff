/*
 * Checks in a browser that reposting doesn't hang on relays that give no answer. The stats request
 * is replaced by one that never settles, so the repost can go on only through the time limit in
 * learnOwnActions.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { RepostButton } from "./RepostButton.tsx";

test("a repost goes out although a relay stays silent", async () => {
  const asking = vi.spyOn(stuffStatsService, "fetchStuffStats").mockReturnValue(new Promise(() => {}));
  onTestFinished(() => asking.mockRestore());
  const [juno, teo] = [createPerson(), createPerson()];
  // Returns the signed event as the real one does, because the button feeds the result into the
  // stats.
  const publish = vi.fn(async (draft: Parameters<typeof juno.sign>[0]) => juno.sign(draft));
  const { wrapper: Providers, page: session } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <Providers>
        <RepostButton stuff={teo.sign({ content: "Soup" })} />
      </Providers>
    </ScreenSizeProvider>,
  );
  session.logIn({ pubkey: juno.pubkey, publish, checkLogin: async (action) => action?.() });
  await page.getByRole("button", { name: "Repost" }).click();
  await page.getByRole("menuitem", { name: "Repost" }).click();
  await expect.poll(() => publish.mock.calls.length).toBe(1);
  // The number in the name comes from the stats, so this shows that the published event was
  // counted.
  await expect.element(page.getByRole("button", { name: "Repost: 1" })).toBeVisible();
});
