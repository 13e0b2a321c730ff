import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { DeepBrowsingProvider } from "../../ui/navigation/DeepBrowsing.tsx";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { ADA } from "../conversation/testMessages.ts";
import { dmService } from "../services.ts";
import { MessagesPage } from "./MessagesPage.tsx";

afterEach(() => void vi.restoreAllMocks());

test("nobody reads that there are no conversations while no relay has told of any", async () => {
  vi.spyOn(dmService, "getConversations").mockResolvedValue([]);
  const isUnanswered = vi.spyOn(dmService, "getIsUnanswered").mockReturnValue(true);
  const { page, wrapper } = createTestProviders();
  const pages = { push: () => {}, pop: () => {} };
  const { getByText } = await render(
    <ScreenSizeProvider>
      <DeepBrowsingProvider active>
        <SecondaryPageContext value={pages}>
          <MessagesPage />
        </SecondaryPageContext>
      </DeepBrowsingProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  const logIn = () => page.logIn({ pubkey: ADA, account: { pubkey: ADA, signerType: "nsec" } });
  logIn();
  await expect.element(getByText("No relay answered")).toBeVisible();
  isUnanswered.mockReturnValue(false);
  logIn();
  await expect.element(getByText("No conversations yet")).toBeVisible();
});
