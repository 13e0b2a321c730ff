import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ignoreForeignClicks } from "./ignoreForeignClicks.ts";

test("a double click that began in another window presses nothing here", async () => {
  const listening = new AbortController();
  onTestFinished(() => listening.abort());
  ignoreForeignClicks(listening.signal);
  document.body.innerHTML = "<input><button>Accept</button>";
  const button = document.querySelector("button");
  if (!button) throw new Error("The page is incomplete");
  const onPress = vi.fn();
  button.addEventListener("click", onPress);
  const press = (detail: number) => {
    for (const type of ["mousedown", "mouseup", "click"])
      button.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
    return onPress.mock.calls.length;
  };
  expect(press(2)).toBe(0);
  expect(press(1)).toBe(1);
  expect(press(2)).toBe(2);
  window.dispatchEvent(new FocusEvent("blur"));
  expect(press(2)).toBe(2);
  // By key, and by script
  button.click();
  expect(onPress).toHaveBeenCalledTimes(3);
  // The first press takes the keyboard from the field.
  document.querySelector("input")?.focus();
  await userEvent.dblClick(button);
  expect(onPress).toHaveBeenCalledTimes(5);
});
