import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ClickableCard } from "./ClickableCard.tsx";

function LongNote({ onOpen }: { onOpen: () => void }) {
  const [isWhole, setIsWhole] = useState(false);
  return (
    <ClickableCard onClick={onOpen}>
      {isWhole ? (
        <p>The rest</p>
      ) : (
        <button type="button" onClick={() => setIsWhole(true)}>
          Show more
        </button>
      )}
    </ClickableCard>
  );
}

test("a double click on a button that goes away doesn't open what lies behind it", async () => {
  const handleOpen = vi.fn();
  await render(<LongNote onOpen={handleOpen} />);
  await page.getByRole("button", { name: "Show more" }).dblClick();
  await expect.element(page.getByText("The rest")).toBeVisible();
  expect(handleOpen).not.toHaveBeenCalled();
  await page.getByText("The rest").click({ position: { x: 300, y: 5 } });
  expect(handleOpen).toHaveBeenCalledOnce();
});

test.each([
  // Not in the same place: they would count as one double click.
  ["Control", { modifiers: ["Control" as const], position: { x: 2, y: 5 } }],
  ["the middle button", { button: "middle" as const, position: { x: 100, y: 5 } }],
])("with %s the page opens in another tab", async (_, press) => {
  const handleOpen = vi.fn();
  const openTab = vi.spyOn(window, "open").mockReturnValue(null);
  onTestFinished(() => openTab.mockRestore());
  await render(
    <ClickableCard onClick={handleOpen} getAddress={() => "/notes/1"}>
      Words
    </ClickableCard>,
  );
  await page.getByText("Words").click(press);
  expect(openTab.mock.calls.map(([address]) => address)).toEqual(["/notes/1"]);
  expect(handleOpen).not.toHaveBeenCalled();
});
