/*
 * Checks that, without CloseWatcher, an Escape asks both the composer and the sheet around it to
 * close, but not when the key belongs to an input method.
 */
import { useRef } from "preact/hooks";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { ModalSheet } from "../core/kit/sheets/ModalSheet.tsx";
import { clearPage, draw, find } from "../core/kit/testPage.tsx";
import { CloseRequests } from "./CloseRequests.tsx";

afterEach(clearPage);

/** Safari has none: there the key itself asks. */
function removeCloseWatchers(): void {
  // Stays undefined in a browser that has none, and then nothing is put back after the test.
  const known = Object.getOwnPropertyDescriptor(window, "CloseWatcher");
  Reflect.deleteProperty(window, "CloseWatcher");
  onTestFinished(() => void (known && Object.defineProperty(window, "CloseWatcher", known)));
}

it.each([
  ["takes back a word of an input method", 229, 0],
  ["is pressed by itself", 27, 1],
])("in Safari an Escape that %s (%i) asks %i times to close", async (_, keyCode, count) => {
  // Has to come before drawing, because the composer's effect looks for CloseWatcher once and only
  // then listens for keys.
  removeCloseWatchers();
  const [askComposer, closeSheet] = [vi.fn(), vi.fn()];
  function Composer() {
    const anchor = useRef<HTMLInputElement>(null);
    return (
      <>
        <input ref={anchor} id="description" />
        <CloseRequests anchor={anchor} onRequest={askComposer} />
      </>
    );
  }
  draw(
    <ModalSheet onClose={closeSheet}>
      <Composer />
    </ModalSheet>,
  );
  // The keyup is the same in both cases, so the keydown alone has to decide whether it counts.
  for (const [type, code] of [
    ["keydown", keyCode],
    ["keyup", 27],
  ] as const) {
    const event = new KeyboardEvent(type, { key: "Escape", keyCode: code, bubbles: true, cancelable: true });
    find("#description").dispatchEvent(event);
  }
  // The sheet closes a moment after the key.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([askComposer, closeSheet].map((asked) => asked.mock.calls.length)).toEqual([count, count]);
});
