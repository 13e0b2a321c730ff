/*
 * Runs the update button and the desktop app tip in a real browser, against a made-up desktop
 * shell. startShell puts a bridge on the global object and must run before draw, so that the
 * updater provider finds it. The first test pushes states through that bridge and reads the button
 * after each. The second runs with no bridge, where the tip may appear, and follows it to the
 * download dialog and to its dismissal.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import { Toaster, toast } from "sonner";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { provideToasts } from "../../providers/toast.ts";
import { UpdaterProvider } from "../../providers/UpdaterProvider.tsx";
import type { DesktopBridge } from "../../services/desktop/desktopBridge.ts";
import { DEFAULT_UPDATER_STATE, type UpdaterState } from "../../services/desktop/updaterState.ts";
import { localStorageService } from "../../services/singletons.ts";
import { DesktopAppTip } from "./DesktopAppTip.tsx";
import { UpdateButton } from "./UpdateButton.tsx";

// Hands sonner's toast function to the app's toast module, so that messages from the updater reach
// the Toaster drawn below.
provideToasts(toast);

// Both the bridge and the dismissal outlive a render. Left in place, they would decide what the
// next test sees.
afterEach(() => {
  globalThis.corvaneDesktop = undefined;
  localStorageService.setDismissedDesktopAppTip(false);
});

/** The shell's side: tells the page each new state, and answers the first question only when told to. */
function startShell() {
  // Stays pending until a test resolves it, which lets a pushed state arrive before the reply to
  // getState.
  const first = Promise.withResolvers<UpdaterState>();
  const listeners = new Set<(state: UpdaterState) => void>();
  const update = {
    getState: () => first.promise,
    // Returns the unsubscribe function, as the subscriber expects to clean up after itself.
    onState: (listener: (state: UpdaterState) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    check: async () => DEFAULT_UPDATER_STATE,
    setAutoUpdate: async () => DEFAULT_UPDATER_STATE,
    download: vi.fn(async () => {}),
    install: vi.fn(async () => {}),
  };
  const bridge: Partial<DesktopBridge> = { update };
  Reflect.set(globalThis, "corvaneDesktop", bridge);
  // Fills in the defaults and marks updates as supported, so a test names just the fields it cares
  // about. Each listener gets a new object.
  const tell = (state: Partial<UpdaterState>) => {
    for (const listener of listeners) listener({ ...DEFAULT_UPDATER_STATE, supported: true, ...state });
  };
  return { update, first, tell };
}

/**
 * Draws both parts together, as the sidebar does, with a Toaster so that toasts can be counted in
 * the page.
 */
const draw = (collapse = false) => {
  const { wrapper: Providers } = createTestProviders();
  return render(
    <Providers>
      <UpdaterProvider>
        <UpdateButton collapse={collapse} />
        <DesktopAppTip collapse={collapse} />
        <Toaster />
      </UpdaterProvider>
    </Providers>,
  );
};

test("the button follows a download, tries a failed one again and installs the update", async () => {
  const { update, first, tell } = startShell();
  await draw();
  // Nothing has been told yet, and with a bridge present the tip stays away too, so there is no
  // button at all.
  expect(page.getByRole("button").query()).toBeNull();

  tell({ status: "downloading", newVersion: "26.10.0" });
  // Version and action text run together in the text content: "v26.10.0" followed by "0%".
  await expect.element(page.getByRole("button")).toHaveTextContent("v26.10.00%");
  // The answer to the first question is older than what the shell has told since.
  first.resolve({ ...DEFAULT_UPDATER_STATE, supported: true, status: "checking" });
  // Callbacks attached to this promise earlier run before the test goes on, so the late reply has
  // been delivered by the next push.
  await first.promise;
  tell({ status: "downloading", newVersion: "26.10.0", progressPercent: 40.4 });
  await expect.element(page.getByRole("button")).toHaveTextContent("v26.10.040%");
  await expect.element(page.getByRole("button")).toBeDisabled();

  const failed = { status: "download-error", newVersion: "26.10.0", error: "Disk full" } as const;
  // The same failure is told twice, as two separate objects. It must still give one toast, which
  // is counted after the retry.
  tell(failed);
  tell({ ...failed });
  await userEvent.click(page.getByRole("button", { name: "Retry" }));
  expect(update.download).toHaveBeenCalledOnce();
  await expect.poll(() => document.querySelectorAll("[data-sonner-toast]").length).toBe(1);

  tell({ status: "downloaded", newVersion: "26.10.0" });
  await userEvent.click(page.getByRole("button", { name: "Restart now" }));
  expect(update.install).toHaveBeenCalledOnce();
});

// Both sidebar widths go through the same steps; the popover needs one more press.
test.each([false, true])(
  "collapsed %s: the tip leads to the downloads, and stays away once dismissed",
  async (collapse) => {
    const { unmount } = await draw(collapse);
    // The wide sidebar shows the tip's content at once, so there is nothing to open.
    const openTip = async () => {
      if (collapse) await userEvent.click(page.getByRole("button", { name: "Try the desktop app" }));
    };
    await openTip();
    await userEvent.click(page.getByRole("button", { name: "Download" }));
    const links = page.getByRole("dialog", { name: "Download Corvane Desktop" }).getByRole("link");
    await expect.poll(() => links.all().length).toBe(7);
    // The pattern is tied to the end of the address, so the host doesn't matter to the test.
    expect(links.first().element().getAttribute("href")).toMatch(/\/download\/Corvane-mac-arm64\.dmg$/);
    await userEvent.click(page.getByRole("button", { name: "Close" }));
    await expect.poll(() => page.getByRole("dialog").query()).toBeNull();

    await openTip();
    await userEvent.click(page.getByRole("button", { name: "Dismiss" }));
    await expect.poll(() => page.getByText("Try the desktop app").query()).toBeNull();
    // A second mount has to read the dismissal from storage. Unmounting first makes sure the new
    // component doesn't inherit any state. With neither tip nor update, no button may remain.
    await unmount();
    await draw(collapse);
    expect(page.getByRole("button").query()).toBeNull();
  },
);
