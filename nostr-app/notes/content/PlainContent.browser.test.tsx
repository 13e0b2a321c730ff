import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { Content } from "./Content.tsx";

test("a text without end is laid out in parts, between two lines, and nothing of it is lost", async () => {
  const text = Array.from({ length: 1200 }, (_, place) => `${place} ${"lamp ".repeat(10)}\n`).join("");
  const { container } = await render(<Content content={text} />, createTestProviders());
  await expect.poll(() => container.textContent).toBe(text.trim());
  const parts = Array.from(container.querySelectorAll(".content-part"), ({ textContent }) => textContent);
  expect(parts.map((part) => /^\d+ lamp/.test(part) && part.length < 30_000)).toEqual([true, true]);
});
