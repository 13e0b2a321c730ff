/*
 * Checks with a faked clock that only a loader marked as waiting for an answer speaks up when the
 * wait grows long.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { Loader } from "./Loader.tsx";
import { clearPage, draw, find } from "./testPage.tsx";

afterEach(() => {
  vi.useRealTimers();
  clearPage();
});

it("a wait for an answer that grows long says so, and one for work that goes on doesn't", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  draw(
    <>
      <p>
        <Loader isAnswer />
      </p>
      <div id="work">
        <Loader />
      </div>
    </>,
  );
  expect(find("p").innerText.trim()).toBe("");
  // This is exactly the patience of LongWait; act lets the resulting state change be drawn before
  // the text is read.
  act(() => void vi.advanceTimersByTime(15_000));
  expect(find("p").innerText).toContain("The server hasn't answered yet.");
  expect(find("#work").innerText.trim()).toBe("");
});
