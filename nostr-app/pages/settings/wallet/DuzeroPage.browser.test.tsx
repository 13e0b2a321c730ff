import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { toast } from "../../../providers/toast.ts";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { DuzeroPage } from "./DuzeroPage.tsx";

afterEach(() => void vi.restoreAllMocks());

test("whose code brings no wallet is told so", async () => {
  const error = vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(window, "fetch").mockResolvedValue(Response.json({ nwc_uri: "" }));
  const { wrapper: Providers } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <DuzeroPage ref={null} index={0} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  await page.getByPlaceholder("Paste your one-time code here").fill("abc");
  await page.getByRole("button", { name: "Connect" }).click();
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith("Exchange failed"));
});
