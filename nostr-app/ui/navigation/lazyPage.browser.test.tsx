import { Suspense } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { lazyPage } from "./lazyPage.tsx";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a page whose code doesn't come says so after a while, and shows once it has come", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const code = Promise.withResolvers<() => React.ReactNode>();
  const Page = lazyPage(() => code.promise);
  const rendering = render(
    <Suspense fallback="A moment">
      <Page />
    </Suspense>,
  );
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await rendering;
  await expect.element(page.getByRole("button", { name: "Retry" })).toBeVisible();
  code.resolve(() => <p>Settings</p>);
  await expect.element(page.getByText("Settings")).toBeVisible();
});
