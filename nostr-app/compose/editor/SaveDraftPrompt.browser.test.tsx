/*
 * Runs the draft question in a real browser over a dialog with a text field, at a phone's width
 * and at a desktop's. Escape raises the question, and "Keep editing" takes it away and must return
 * the cursor.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { SaveDraftPrompt } from "./SaveDraftPrompt.tsx";

// The tests share one page, so a narrow width would otherwise last beyond its test.
afterEach(() => page.viewport(1280, 800));

function Editor() {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <Dialog open onOpenChange={() => setIsAsking(true)}>
      <DialogContent>
        <DialogTitle>New Note</DialogTitle>
        <input aria-label="text" />
      </DialogContent>
      <SaveDraftPrompt
        open={isAsking}
        isSaving={false}
        onSave={() => {}}
        onDiscard={() => {}}
        onKeepEditing={() => setIsAsking(false)}
      />
    </Dialog>
  );
}

test.each([390, 1280])(
  "%i px wide: the question takes the focus from the text, and gives it back",
  async (width) => {
    await page.viewport(width, 800);
    await render(<Editor />, { wrapper: ScreenSizeProvider });
    const text = page.getByRole("textbox");
    await userEvent.click(text);
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByText("Save as draft?").last()).toBeVisible();
    // Names the dialog that holds the focus, not just one that is visible. It is polled, as the
    // focus may move after the question appears.
    const isAsked = () => document.activeElement?.closest("[role=dialog], [role=alertdialog]")?.textContent;
    await expect.poll(isAsked).toContain("Save as draft?");
    await userEvent.click(page.getByRole("button", { name: "Keep editing" }));
    await expect.element(text).toHaveFocus();
  },
);
