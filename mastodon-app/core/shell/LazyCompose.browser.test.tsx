import { useLayoutEffect, useRef } from "preact/hooks";
import { afterEach, beforeAll, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { RestingContext } from "../kit/sheets/useCloseWatcher.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { LazyCompose, provideComposer } from "./LazyCompose.tsx";

function Composer() {
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.setSelectionRange(5, 5);
  }, []);
  return <textarea ref={field} defaultValue="@oda " />;
}

let finishLoading: (code: typeof Composer) => void;
beforeAll(() =>
  provideComposer(
    () =>
      new Promise((resolve) => {
        finishLoading = resolve;
      }),
  ),
);
afterEach(clearPage);

it("can be left while its code doesn't come", async () => {
  const close = vi.fn();
  draw(<LazyCompose onClose={close} />);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => close.mock.calls.length).toBe(1);
  find("button").click();
  expect(close).toHaveBeenCalledTimes(2);
});

it("leaves the keys to the page while it waits minimised", async () => {
  draw(
    <RestingContext.Provider value={true}>
      <LazyCompose onClose={() => {}} />
    </RestingContext.Provider>,
  );
  const onKey = vi.fn();
  document.addEventListener("keydown", onKey, { once: true });
  await userEvent.keyboard("j");
  expect(onKey).toHaveBeenCalledOnce();
});

it("gives the composer what was typed before its code came", async () => {
  draw(<LazyCompose onClose={() => {}} />);
  // The key that opens it is still held.
  dispatchEvent(new KeyboardEvent("keydown", { key: "c", repeat: true }));
  // On a German Mac this is Option and L.
  dispatchEvent(new KeyboardEvent("keydown", { key: "@", code: "KeyL", altKey: true }));
  dispatchEvent(new KeyboardEvent("keydown", { key: "d", altKey: true }));
  await userEvent.keyboard("High{Enter}tidr{Backspace}e");
  finishLoading(Composer);
  await expect.poll(() => document.querySelector("textarea")?.value).toBe("@oda @High\ntide");
});
