/*
 * Checks that a long text is shown as written when its worker fails, and is drawn as Markdown once
 * the browser reports that it is online.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MarkdownDocument } from "./MarkdownDocument.tsx";

afterEach(() => void vi.unstubAllGlobals());

test("a long text that was opened without a network gets its form with the network", async () => {
  // 9 + 820 × 5 = 4109 characters, just over the 4000 that are parsed without a worker.
  const text = `# Lamps\n\n${"word ".repeat(820)}`;
  const startWorker = vi.fn(
    class extends EventTarget {
      onerror = () => {};
      /**
       * Failing before "begun" rejects the load. A failure after it would give null, which is kept
       * as the result.
       */
      postMessage = () => this.onerror();
      terminate() {}
    },
  );
  vi.stubGlobal("Worker", startWorker);
  await render(<MarkdownDocument text={text} components={{}} />);
  await vi.waitFor(() => expect(startWorker).toHaveBeenCalled());
  await expect.element(page.getByText("# Lamps")).toBeVisible();
  vi.unstubAllGlobals();
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByRole("heading", { name: "Lamps" })).toBeVisible();
});
