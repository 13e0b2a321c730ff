/*
 * Runs the row for automatic updates in a real browser against a fake desktop bridge. The test
 * plays the desktop side: check answers through a mock, and news is pushed through the listener
 * that the page registers. It goes through a failed check, a second one that finds a version, and
 * the manual download once automatic updates are off.
 */
import { Toaster, toast } from "sonner";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { provideToasts } from "../../../providers/toast.ts";
import { UpdaterProvider } from "../../../providers/UpdaterProvider.tsx";
import type { DesktopBridge } from "../../../services/desktop/desktopBridge.ts";
import { DEFAULT_UPDATER_STATE, type UpdaterState } from "../../../services/desktop/updaterState.ts";
import { AutoUpdateRow } from "./AutoUpdateRow.tsx";

// Hands sonner's toast function to the app's own toast module, so that its messages reach the
// Toaster rendered below.
provideToasts(toast);

afterEach(() => {
  // The bridge sits on the global object and would otherwise carry over into the next test.
  globalThis.corvaneDesktop = undefined;
  vi.restoreAllMocks();
});

test("a check can be repeated after a refusal, and says what has come of it", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const state: UpdaterState = { ...DEFAULT_UPDATER_STATE, currentVersion: "1.2.3", supported: true };
  // Does nothing until onState puts the page's listener here. From then on, calling it acts as a
  // message from the desktop side.
  let tell: (news: UpdaterState) => void = () => {};
  // The first call rejects once. The second gets its answer further down, before the button is
  // pressed again.
  const check = vi.fn<() => Promise<UpdaterState>>().mockRejectedValueOnce(new Error("No answer"));
  const bridge: Partial<DesktopBridge> = {
    update: {
      getState: async () => state,
      onState(listener) {
        tell = listener;
        return () => {};
      },
      check,
      setAutoUpdate: async (autoUpdateEnabled) => ({ ...state, autoUpdateEnabled }),
      download: async () => {},
      install: async () => {},
    },
  };
  // Has to be in place before the render, so that the provider can find it. Reflect.set takes the
  // partial bridge without a type complaint.
  Reflect.set(globalThis, "corvaneDesktop", bridge);
  await render(
    <UpdaterProvider>
      <AutoUpdateRow />
      <Toaster />
    </UpdaterProvider>,
  );
  const button = page.getByRole("button", { name: "Check" });
  await userEvent.click(button);
  await expect.element(page.getByText("Failed to check for updates")).toBeVisible();
  // The failure must release the button, or the second check couldn't be started.
  await expect.element(button).toBeEnabled();

  // A promise held open keeps the check running, so the busy state can be looked at before the
  // answer comes.
  const answer = Promise.withResolvers<UpdaterState>();
  check.mockReturnValueOnce(answer.promise);
  await userEvent.click(button);
  await expect.element(button).toHaveAttribute("aria-disabled", "true");
  tell({ ...state, status: "checking" });
  await expect.element(page.getByText("Checking for updates…")).toBeVisible();
  answer.resolve({ ...state, status: "available", newVersion: "1.3.0" });
  // Waits until the text stands on the page twice. One match alone would keep the poll going until
  // it times out.
  await expect.poll(() => page.getByText("Update available: v1.3.0").all().length).toBe(2);

  // Without automatic updates the user fetches it.
  await userEvent.click(page.getByRole("switch", { name: /Automatic updates/ }));
  // Pushes the state that goes with the switch being off. The new version is still on offer, and
  // now a button for fetching it has to appear.
  tell({ ...state, status: "available", newVersion: "1.3.0", autoUpdateEnabled: false });
  await expect.element(page.getByRole("button", { name: "Download" })).toBeEnabled();
});
