import { useRef } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ClickableCard } from "./ClickableCard.tsx";
import { SelectionHighlightPopover } from "./SelectionHighlightPopover.tsx";

const onHighlight = vi.fn();

function QuotingNote() {
  const container = useRef<HTMLDivElement>(null);
  return (
    <div ref={container}>
      <p>Own words</p>
      <ClickableCard onClick={() => {}}>Words of a poll</ClickableCard>
      <SelectionHighlightPopover containerRef={container} onHighlight={onHighlight} />
    </div>
  );
}

function select(text: string) {
  const element = page.getByText(text).element();
  window.getSelection()?.selectAllChildren(element);
  element.dispatchEvent(new MouseEvent("mouseup", { bubbles: true }));
}

test("only a note's own words are offered as its highlight, as they are selected in the end", async () => {
  await render(<QuotingNote />);
  const highlight = page.getByRole("button", { name: "Highlight" });
  select("Own words");
  await expect.element(highlight).toBeInViewport({ ratio: 1 });
  select("Words of a poll");
  await expect.element(highlight).not.toBeInTheDocument();
  select("Own words");
  await expect.element(highlight).toBeVisible();
  // As the handles of a phone do it.
  const word = page.getByText("Own words").element().firstChild;
  if (word) window.getSelection()?.setBaseAndExtent(word, 0, word, 3);
  await new Promise((resolve) => document.addEventListener("selectionchange", resolve, { once: true }));
  await highlight.click();
  expect(onHighlight).toHaveBeenCalledExactlyOnceWith("Own");
});
