import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { AccountPanel } from "./AccountPanel.tsx";

test("the menu stays after a logout, to log in again, and closes once somebody has", async () => {
  const handleClose = vi.fn();
  const { wrapper: Providers, page } = createTestProviders();
  const screen = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <AccountPanel onClose={handleClose} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  page.logIn({ pubkey: "a".repeat(64) });
  await screen.getByRole("button", { name: "Bookmarks" }).findElement();
  handleClose.mockClear();
  page.logIn({ pubkey: null });
  await screen.getByRole("button", { name: "Create New Account" }).findElement();
  expect(handleClose).not.toHaveBeenCalled();
  page.logIn({ pubkey: "b".repeat(64) });
  await vi.waitFor(() => expect(handleClose).toHaveBeenCalled());
});
