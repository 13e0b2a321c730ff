/*
 * Drives the dialog in a real browser at a desktop and a phone width, with the real preferences
 * provider around it. What the presses did is read back from the stored settings, not just from
 * the screen. That storage outlives a single run, so the default tabs are put back before and
 * after each one.
 */
import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { DEFAULT_NOTIFICATION_TABS } from "../../../services/constants/tabs.ts";
import { localStorageService } from "../../../services/settings/localStorageService.ts";
import { CustomizeNotificationTabsDialog } from "./CustomizeNotificationTabsDialog.tsx";

/**
 * Stores a deep copy, so that nothing done to the stored tabs can reach the shared default
 * objects.
 */
const resetTabs = () =>
  localStorageService.setNotificationTabs(structuredClone([...DEFAULT_NOTIFICATION_TABS]));
const getTabs = () => localStorageService.getNotificationTabs();
/**
 * An exact name is needed because names otherwise match as substrings, and a short one such as
 * "Like" could fit several buttons.
 */
const press = (name: string) => userEvent.click(page.getByRole("button", { name, exact: true }));

afterEach(async () => {
  resetTabs();
  await page.viewport(1280, 800);
});

test.each([1280, 390])(
  "%i px wide: one makes a tab, hides all others and finds the way back",
  async (width) => {
    resetTabs();
    await page.viewport(width, 800);
    await render(
      <ScreenSizeProvider>
        <UserPreferencesProvider>
          <CustomizeNotificationTabsDialog open onOpenChange={() => {}} />
        </UserPreferencesProvider>
      </ScreenSizeProvider>,
    );
    await press("Add tab");
    await userEvent.fill(page.getByLabelText("Tab name"), "  Money  ");
    // A new tab starts with all eight filters on, so these seven presses turn filters off and
    // leave only zaps.
    for (const name of ["Mentions", "Replies", "Quotes", "Highlights", "Reposts", "Like", "Poll"])
      await press(name);
    await press("Save");
    // Polls because saving may finish after the press. The new tab is appended at the end, and the
    // spaces around its name are trimmed.
    await expect.poll(() => getTabs().at(-1)).toMatchObject({ label: "Money", filters: ["zaps"] });

    const switches = page.getByRole("switch", { name: "Show tab" });
    // The four default tabs come first, so hiding indexes 0 to 3 leaves the new fifth tab as the
    // only visible one.
    for (const index of [0, 1, 2, 3]) await userEvent.click(switches.nth(index));
    expect(getTabs().map(({ hidden }) => hidden ?? false)).toEqual([true, true, true, true, false]);
    // The last visible tab can be neither hidden nor deleted, as either would leave nothing to
    // look at.
    await expect.element(switches.nth(4)).toBeDisabled();
    await expect.element(page.getByRole("button", { name: "Delete" })).toBeDisabled();

    await press("Reset to default");
    expect(getTabs()).toEqual(DEFAULT_NOTIFICATION_TABS);
  },
);
