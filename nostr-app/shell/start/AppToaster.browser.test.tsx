import "../../ui/tokens.css";
import "../../ui/base.css";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { ThemeProvider } from "../../providers/ThemeProvider.tsx";
import { toast } from "../../providers/toast.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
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

test("errors that stay leave the answers of a question free", async () => {
  const answers = ["Save", "Keep editing", "Discard"];
  await page.viewport(390, 844);
  await render(
    <ScreenSizeProvider>
      <ThemeProvider>
        <AppToaster />
        <Drawer open>
          <DrawerContent title="Question">
            <div className="drawer-question">
              {answers.map((answer) => (
                <Button key={answer}>{answer}</Button>
              ))}
            </div>
          </DrawerContent>
        </Drawer>
      </ThemeProvider>
    </ScreenSizeProvider>,
  );
  toast.error("Server error", { duration: Number.POSITIVE_INFINITY });
  await expect.element(page.getByText("Server error")).toBeVisible();
  for (const name of answers) await page.getByRole("button", { name }).click();
});

test("who hears the page is told in the interface's language what toasts are, and how to close them", async () => {
  addCatalogue("de", { Notifications: "Mitteilungen", Close: "Schließen" });
  setLanguage("de");
  await render(
    <ScreenSizeProvider>
      <ThemeProvider>
        <AppToaster />
      </ThemeProvider>
    </ScreenSizeProvider>,
  );
  toast.error("Server error", { duration: Number.POSITIVE_INFINITY, closeButton: true });
  const region = page.getByRole("region", { name: "Mitteilungen" });
  await expect.element(region.getByRole("button", { name: "Schließen" }).first()).toBeVisible();
  setLanguage("en");
});
