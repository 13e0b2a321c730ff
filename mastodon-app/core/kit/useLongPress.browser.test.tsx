import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { clearPage, draw, find } from "./testPage.tsx";
import { useLongPress } from "./useLongPress.ts";

afterEach(clearPage);

it("a long press takes its own tap, never the next press by key", async () => {
  const [onClick, onLongPress] = [vi.fn(), vi.fn()];
  function Pressed() {
    return (
      <button type="button" onClick={onClick} {...useLongPress(onLongPress)}>
        Menu
      </button>
    );
  }
  draw(<Pressed />);
  const button = find("button");
  const touch = (type: string) =>
    button.dispatchEvent(new PointerEvent(type, { pointerType: "touch", bubbles: true }));
  touch("pointerdown");
  await expect.poll(() => onLongPress).toHaveBeenCalledOnce();
  touch("pointerup");
  // What has opened lies under the finger by now, and gets the tap.
  button.focus();
  await userEvent.keyboard("{Enter}");
  expect(onClick).toHaveBeenCalledOnce();
  button.dispatchEvent(new MouseEvent("click", { detail: 1, bubbles: true }));
  expect(onClick).toHaveBeenCalledOnce();
});
