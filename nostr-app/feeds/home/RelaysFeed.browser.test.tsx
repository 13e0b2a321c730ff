import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FeedContext } from "../../providers/contexts/FeedContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { relayInfoService } from "../../services/singletons.ts";
import { DeepBrowsingProvider } from "../../ui/navigation/DeepBrowsing.tsx";
import { HomeFeed } from "./NoteListPage.tsx";

test("the chosen tab stays from one relay's feed to another's", async () => {
  vi.spyOn(relayInfoService, "getRelayInfo").mockResolvedValue(undefined);
  const { wrapper: Providers } = createTestProviders();
  const draw = (url: string, isReady = true) => {
    const feedInfo = { feedType: "relay", id: url } as const;
    return (
      <ScreenSizeProvider>
        <UserPreferencesProvider>
          <Providers>
            <FeedContext value={{ feedInfo, relayUrls: [url], isReady, switchFeed: async () => {} }}>
              <DeepBrowsingProvider active={false}>
                <HomeFeed feedInfo={feedInfo} isReady={isReady} />
              </DeepBrowsingProvider>
            </FeedContext>
          </Providers>
        </UserPreferencesProvider>
      </ScreenSizeProvider>
    );
  };
  const { rerender } = await render(draw("wss://one.example/"));
  const tab = page.getByRole("tab", { name: "Replies" });
  await tab.click();
  await expect.element(tab).toHaveAttribute("aria-selected", "true");
  await rerender(draw("wss://one.example/", false));
  await rerender(draw("wss://two.example/"));
  await expect.element(tab).toHaveAttribute("aria-selected", "true");
});
