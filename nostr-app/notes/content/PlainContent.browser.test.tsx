import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { Content } from "./Content.tsx";
import "../../ui/tokens.css";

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

test("a text stands as far from the one picture above it as from several", async () => {
  const [one, two] = ["https://media.example/1.png", "https://media.example/2.png"];
  const { container } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Content content={`${one}\nbehind one`} />
        <Content content={`${one} ${two}\nbehind two`} />
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    createTestProviders(),
  );
  const texts = [...container.querySelectorAll(".content-plain > span")];
  const distances = texts.map((text) => {
    const picture = text.previousElementSibling?.getBoundingClientRect();
    return Math.round(text.getBoundingClientRect().top - (picture?.bottom ?? 0));
  });
  expect(distances).toHaveLength(2);
  expect(distances[0]).toBe(distances[1]);
});
