/*
 * Holds back a page's code until its time limit has passed, then lets it come either before or
 * after the failure is drawn. Both ways the page has to appear without a press on "Retry".
 */
import { Suspense } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { lazyPage } from "./lazyPage.tsx";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each(["has said so", "is about to say so"])(
  "a page whose code doesn't come says so after a while, and shows once it has come: it %s",
  async (moment) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    // Only these two are faked.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const code = Promise.withResolvers<() => React.ReactNode>();
    const Page = lazyPage(() => code.promise);
    const rendering = render(
      <Suspense fallback="A moment">
        <Page />
      </Suspense>,
    );
    // Together 30 seconds, the limit in `lazyPage`. The last second passes synchronously, so React
    // gets no turn to draw the failure yet.
    await vi.advanceTimersByTimeAsync(29_000);
    vi.advanceTimersByTime(1000);
    // The time is up by then, and nothing has been drawn.
    for (let step = 0; step < 10; step += 1) await Promise.resolve();
    if (moment === "is about to say so") code.resolve(() => <p>Settings</p>);
    vi.useRealTimers();
    await rendering;
    if (moment === "has said so") {
      await expect.element(page.getByRole("button", { name: "Retry" })).toBeVisible();
      // The failure notice still listens to the first fetch, and loads anew once that settles.
      code.resolve(() => <p>Settings</p>);
    }
    await expect.element(page.getByText("Settings")).toBeVisible();
  },
);
