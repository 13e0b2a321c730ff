import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmojiGrid } from "./EmojiGrid.tsx";

test("the Tab key finds the emoji also when the one where it stopped last is gone", async () => {
  const draw = (...names: string[]) => {
    const items = names.map((label) => ({ char: "🙂", hexcode: label, label, tags: [] }));
    return (
      <EmojiGrid
        sections={[{ id: "found", label: "", type: "native", items }]}
        skinTone={0}
        onPick={vi.fn()}
      />
    );
  };
  const { rerender } = await render(draw("smile", "wink"));
  await userEvent.tab();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(page.getByRole("button", { name: "wink" })).toHaveFocus();
  await userEvent.tab({ shift: true });
  await rerender(draw("smile", "grin"));
  await userEvent.tab();
  await expect.element(page.getByRole("button", { name: "smile" })).toHaveFocus();
});

test("emoji that an older phone writes as several push no others out of view", async () => {
  const items = Array.from("abcdefgh", (label) => ({ char: "WWWW", hexcode: label, label, tags: [] }));
  const { container } = await render(
    <div style={{ width: 320 }}>
      <EmojiGrid
        sections={[{ id: "found", label: "", type: "native", items }]}
        skinTone={0}
        onPick={vi.fn()}
      />
    </div>,
  );
  const last = page.getByRole("button", { name: "h", exact: true }).element();
  // Their characters are laid out a little later.
  await expect.poll(() => last.scrollWidth).toBeGreaterThan(60);
  expect(last.getBoundingClientRect().right).toBeLessThanOrEqual(
    container.getBoundingClientRect().left + 320,
  );
});
