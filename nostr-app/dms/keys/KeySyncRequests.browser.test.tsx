import type { NostrEvent } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { dmService } from "../services.ts";
import { KeySyncRequestDialog } from "./KeySyncRequestDialog.tsx";
import { KeySyncRequests } from "./KeySyncRequests.tsx";

/** What lets the code of a drawer and of a dialog come. */
const late = vi.hoisted(() => ({ 390: Promise.withResolvers<void>(), 1280: Promise.withResolvers<void>() }));
vi.mock(import("../../ui/overlays/DrawerPanel.tsx"), async (load) => {
  await late[390].promise;
  return load();
});
vi.mock(import("../../ui/overlays/DialogPanel.tsx"), async (load) => {
  await late[1280].promise;
  return load();
});

afterEach(async () => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  await page.viewport(1280, 800);
});

test.each([390, 1280] as const)(
  "%i px wide: who is typing when a request comes doesn't answer it",
  async (width) => {
    await page.viewport(width, 800);
    let offer: (request: NostrEvent) => void = () => {};
    vi.spyOn(dmService, "onSyncRequest").mockImplementation((listener) => {
      offer = listener;
      return () => {};
    });
    const answered = vi.spyOn(dmService, "markSyncRequestProcessed").mockReturnValue();
    const { wrapper: Providers } = createTestProviders();
    await render(
      <ScreenSizeProvider>
        <Providers>
          <input aria-label="text" />
          <KeySyncRequests />
        </Providers>
      </ScreenSizeProvider>,
    );
    await userEvent.click(page.getByRole("textbox"));
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    offer(createFakeEvent({ tags: [["P", "c".repeat(64)]] }));
    // Nobody has seen the request before the window's code is there.
    await expect.poll(() => document.querySelector(".pending-dialog")).not.toBeNull();
    vi.runAllTimers();
    await userEvent.keyboard("{Escape}");
    late[width].resolve();
    const dialog = page.getByRole("dialog");
    await expect.element(dialog).toHaveFocus();
    await userEvent.keyboard(" {Enter}{Escape}");
    vi.runAllTimers();
    await expect.element(page.getByRole("button", { name: "Send Key" })).toBeEnabled();
    await userEvent.keyboard(" {Enter}");
    expect(answered).not.toHaveBeenCalled();
    await userEvent.click(page.getByRole("button", { name: "Dismiss" }));
    expect(answered).toHaveBeenCalledOnce();
  },
);

test.each([390, 1280] as const)("%i px wide: signing out answers no request", async (width) => {
  await page.viewport(width, 800);
  late[width].resolve();
  const request = createFakeEvent({ tags: [["P", "c".repeat(64)]] });
  vi.spyOn(dmService, "getOfferedSyncRequest").mockReturnValue(request);
  const answered = vi.spyOn(dmService, "markSyncRequestProcessed").mockReturnValue();
  const { page: account, wrapper: Providers } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <Providers>
        <KeySyncRequestDialog />
      </Providers>
    </ScreenSizeProvider>,
  );
  const pubkey = "a".repeat(64);
  account.logIn({ pubkey, account: { pubkey, signerType: "nsec" } });
  await expect.element(page.getByRole("button", { name: "Send Key" })).toBeEnabled();
  vi.mocked(dmService.getOfferedSyncRequest).mockReturnValue(null);
  account.logIn({ pubkey: null, account: null });
  await expect.poll(() => document.querySelector("[role=dialog]")).toBeNull();
  expect(answered).not.toHaveBeenCalled();
});
