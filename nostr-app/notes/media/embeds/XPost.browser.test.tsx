/*
 * Checks that a frame which never reports a rendered post gives way to a link.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "../../../providers/ThemeProvider.tsx";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { wrapper } from "../testWrapper.tsx";
import { XPostEmbed } from "./XPostEmbed.tsx";

// Covers a test that fails before it has put the real timers back.
afterEach(() => void vi.useRealTimers());

test("a post that X doesn't show can still be opened there", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const url = "https://x.com/nobody/status/1";
  await render(
    <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
      <ThemeProvider>
        <XPostEmbed url={url} />
      </ThemeProvider>
    </SecondaryPageContext>,
    { wrapper },
  );
  // The countdown starts only once the frame is mounted, so advancing the clock earlier would miss
  // it.
  await vi.waitFor(() => expect(document.querySelector("iframe")).not.toBeNull());
  // Past the 15 seconds that the component waits.
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  await expect.element(page.getByRole("link", { name: url })).toBeVisible();
});
