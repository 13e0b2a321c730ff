import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FormattedTimestamp } from "./FormattedTimestamp.tsx";

test("a note grows older while it is on view, also while the device sleeps", async () => {
  const now = Date.now();
  await render(<FormattedTimestamp timestamp={Math.floor(now / 1000) - 300} />);
  await expect.element(page.getByText("5 minutes ago")).toBeVisible();
  vi.useFakeTimers({ now: now + 8 * 3_600_000, toFake: ["Date"] });
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.element(page.getByText("8 hours ago")).toBeVisible();
  vi.useRealTimers();
});
