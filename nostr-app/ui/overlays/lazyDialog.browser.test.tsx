import { type ComponentType, useState } from "react";
import { flushSync } from "react-dom";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { toast } from "../../providers/toast.ts";
import { expectFirstNotes } from "../../services/util/firstNotes.ts";
import { lazyDialog } from "./lazyDialog.tsx";

interface DialogProps {
  isOpen: boolean;
  onClose: () => void;
}

const Report = ({ isOpen }: DialogProps) => isOpen && <p>What is wrong with it?</p>;

function Screen({ Dialog }: { Dialog: ComponentType<DialogProps> }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Report
      </button>
      <Dialog isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}

test("a dialog that is opened before its code has come shows with it, or says why not and opens at the next press", async () => {
  // Nothing comes by itself in this test.
  expectFirstNotes();
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  const code = Promise.withResolvers<typeof Report>();
  const fetchDialog = vi.fn(() => code.promise).mockRejectedValueOnce(new TypeError("Failed to fetch"));
  const Dialog = lazyDialog(fetchDialog);
  await render(<Screen Dialog={Dialog} />);
  const press = () => page.getByRole("button", { name: "Report" }).click();
  const getPending = () => document.querySelector(".pending-dialog");

  await press();
  await vi.waitFor(() =>
    expect(showError.mock.calls[0]?.[0]).toBe("Try again later or check your connection"),
  );
  await vi.waitFor(() => expect(getPending()).toBeNull());
  await press();
  await vi.waitFor(() => expect(getPending()).not.toBeNull());
  code.resolve(Report);
  await expect.element(page.getByText("What is wrong with it?")).toBeVisible();
  expect(getPending()).toBeNull();
});

// Presses of another try would belong to the same double click.
const ONCE = { retry: 0 };

test(
  "a dialog on its way stays open after a double click, and while an input method takes back a word",
  ONCE,
  async () => {
    expectFirstNotes();
    const Dialog = lazyDialog(() => new Promise<typeof Report>(() => {}));
    await render(<Screen Dialog={Dialog} />);
    const getPending = () => document.querySelector(".pending-dialog");
    await userEvent.dblClick(page.getByRole("button", { name: "Report" }));
    expect(getPending()).not.toBeNull();
    const pressEscape = (isComposing: boolean) =>
      document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, isComposing }));
    pressEscape(true);
    expect(getPending()).not.toBeNull();
    pressEscape(false);
    await vi.waitFor(() => expect(getPending()).toBeNull());
  },
);

test("a question that Escape asks isn't taken back by the same press while it is on its way", async () => {
  expectFirstNotes();
  const Dialog = lazyDialog(() => new Promise<typeof Report>(() => {}));
  await render(<Screen Dialog={Dialog} />);
  const open = () => flushSync(() => document.querySelector("button")?.click());
  document.addEventListener("keydown", open, { once: true });
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector(".pending-dialog")).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.querySelector(".pending-dialog")).toBeNull());
});
