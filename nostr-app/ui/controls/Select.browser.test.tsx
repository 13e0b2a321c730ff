import { expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "./Select.tsx";
import "../tokens.css";
import "../base.css";

/** A finger, which sends its click only after the list has closed. */
async function tap(element: Element): Promise<void> {
  const { left, top, width, height } = element.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect();
  const point = { x: left + width / 2 + (frame?.left ?? 0), y: top + height / 2 + (frame?.top ?? 0) };
  const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  await devTools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [point] });
  await devTools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

test("a tap beside the open list closes it and presses nothing beneath", async () => {
  const onPress = vi.fn();
  await render(
    <>
      <button type="button" onClick={onPress} style={{ display: "block", height: 60 }}>
        Delete
      </button>
      <Select defaultValue="en">
        <SelectTrigger aria-label="Language">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="en">English</SelectItem>
          <SelectItem value="de">German</SelectItem>
        </SelectContent>
      </Select>
    </>,
  );
  const button = page.getByRole("button", { name: "Delete" }).element();
  const select = page.getByRole("combobox");
  await userEvent.click(select);
  await expect.element(page.getByRole("listbox")).toBeVisible();
  await tap(button);
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  expect(onPress).not.toHaveBeenCalled();

  await userEvent.click(select);
  await userEvent.click(page.getByRole("option", { name: "German" }));
  await expect.element(select).toHaveTextContent("German");
});
