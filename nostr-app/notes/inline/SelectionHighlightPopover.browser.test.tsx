import { type ReactNode, useRef } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ComposerContext } from "../../providers/contexts/ComposerContext.ts";
import { TranslationContext, useTranslation } from "../../providers/contexts/TranslationContext.ts";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { Content } from "../content/Content.tsx";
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
  await expect.element(highlight).toBeInViewport({ ratio: 0.95 });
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

const note = createFakeEvent({ content: "The author's words" });

function InTranslation({ children }: { children: ReactNode }) {
  const translation = useTranslation();
  const isShown = {
    translatedEventIdSet: new Set([note.id]),
    getTranslatedEvent: () => ({ ...note, content: "A machine's words" }),
  };
  return <TranslationContext value={{ ...translation, ...isShown }}>{children}</TranslationContext>;
}

test("of a translation nothing is published as its author's words, but it can be copied", async () => {
  const composer = { openPostEditor: vi.fn() };
  const content = (
    <ComposerContext value={composer}>
      <Content event={note} enableHighlight />
    </ComposerContext>
  );
  const screen = await render(content, { wrapper: createTestProviders().wrapper });
  const highlight = page.getByRole("button", { name: "Highlight" });
  select("The author's words");
  await expect.element(highlight).toBeVisible();
  await screen.rerender(<InTranslation>{content}</InTranslation>);
  select("A machine's words");
  await expect.element(page.getByRole("button", { name: "Copy" })).toBeVisible();
  await expect.element(highlight).not.toBeInTheDocument();
});
