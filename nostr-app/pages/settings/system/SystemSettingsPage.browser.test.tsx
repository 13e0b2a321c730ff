import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { clientService, localStorageService } from "../../../services/singletons.ts";
import { CurrentIndexContext, SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { SystemSettingsPage } from "./SystemSettingsPage.tsx";

afterEach(() => localStorage.clear());

const PAGES = { push: () => {}, pop: () => {} };
const { wrapper: Providers } = createTestProviders();

/** As many copies as were opened, of which only the newest shows. */
const Pages = ({ count }: { count: number }) => (
  <ScreenSizeProvider>
    <UserPreferencesProvider>
      <Providers>
        <SecondaryPageContext value={PAGES}>
          <CurrentIndexContext value={count - 1}>
            {[0, 1].slice(0, count).map((index) => (
              <div key={index} hidden={index !== count - 1}>
                <SystemSettingsPage ref={null} index={index} />
              </div>
            ))}
          </CurrentIndexContext>
        </SecondaryPageContext>
      </Providers>
    </UserPreferencesProvider>
  </ScreenSizeProvider>
);

test("a default relay in one's own network may be reached at once", async () => {
  const trust = vi.spyOn(clientService.pool, "setTrustedInsecureRelayUrls");
  await render(<Pages count={1} />);
  await userEvent.fill(page.getByPlaceholder("Add a new relay").first(), "192.168.1.5:4848");
  await userEvent.keyboard("{Enter}");
  expect(localStorageService.getDefaultRelayUrls()).toContain("ws://192.168.1.5:4848/");
  expect(trust).toHaveBeenLastCalledWith(expect.arrayContaining(["ws://192.168.1.5:4848/"]));
});

test("a page that lies open twice shows and changes what holds now", async () => {
  localStorageService.setDefaultRelayUrls(["wss://a.example/", "wss://b.example/"]);
  const { rerender } = await render(<Pages count={1} />);
  await rerender(<Pages count={2} />);
  const onionSwitch = page.getByRole("switch", { name: "Filter out onion relays" });
  const wasOn = onionSwitch.element().getAttribute("aria-checked") === "true";
  await userEvent.click(page.getByText("Filter out onion relays").last());
  await expect.element(onionSwitch).toHaveAttribute("aria-checked", String(!wasOn));
  await userEvent.click(page.getByRole("button", { name: "Remove: wss://a.example/" }));

  await rerender(<Pages count={1} />);
  await expect.element(onionSwitch).toHaveAttribute("aria-checked", String(!wasOn));
  await userEvent.fill(page.getByPlaceholder("Add a new relay").first(), "wss://c.example/");
  await userEvent.keyboard("{Enter}");
  expect(localStorageService.getDefaultRelayUrls()).toEqual(["wss://b.example/", "wss://c.example/"]);
});
