import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { Content } from "./Content.tsx";

test("a text without end is laid out in parts, between two lines, and nothing of it is lost", async () => {
  const text = Array.from({ length: 1200 }, (_, place) => `${place} ${"lamp ".repeat(10)}\n`).join("");
  const { container } = await render(<Content content={text} />, createTestProviders());
  await expect.poll(() => container.textContent).toBe(text.trim());
  const parts = Array.from(container.querySelectorAll(".content-part"), ({ textContent }) => textContent);
  expect(parts.map((part) => /^\d+ lamp/.test(part) && part.length < 30_000)).toEqual([true, true]);
});

test("thousands of links join a long text in a few steps, not each by itself", async () => {
  const text = "#lamp ".repeat(1000);
  let stepCount = 0;
  const observer = new MutationObserver((steps) => {
    stepCount += steps.length;
  });
  observer.observe(document.body, { childList: true, subtree: true });
  const { container } = await render(
    <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
      <Content content={text} />
    </SecondaryPageContext>,
    createTestProviders(),
  );
  await expect.poll(() => container.querySelectorAll("a").length).toBe(1000);
  observer.disconnect();
  expect(stepCount).toBeLessThan(50);
});
