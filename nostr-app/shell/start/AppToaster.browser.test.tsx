import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { ThemeProvider } from "../../providers/ThemeProvider.tsx";
import { toast } from "../../providers/toast.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { AppToaster } from "./AppToaster.tsx";

test("on a phone a menu that opens isn't covered by good news; what went wrong stays to be read", async () => {
  await page.viewport(390, 844);
  await render(
    <ScreenSizeProvider>
      <ThemeProvider>
        <AppToaster />
      </ThemeProvider>
    </ScreenSizeProvider>,
  );
  const lasting = { duration: Number.POSITIVE_INFINITY };
  toast.success("Post successful", lasting);
  toast.error("Network error", lasting);
  await expect.element(page.getByText("Post successful")).toBeVisible();
  modalManager.register("menu", () => {});
  await expect.element(page.getByText("Post successful")).not.toBeInTheDocument();
  await expect.element(page.getByText("Network error")).toBeVisible();
  modalManager.unregister("menu");
});
