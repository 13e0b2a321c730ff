import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { Loader } from "./Loader.tsx";
import { clearPage, draw, find } from "./testPage.tsx";

afterEach(() => {
  vi.useRealTimers();
  clearPage();
});

it("a wait that grows long says so, and a button that waits stays as it is", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  draw(
    <>
      <p>
        <Loader />
      </p>
      <button type="button">
        <Loader />
      </button>
    </>,
  );
  expect(find("p").innerText.trim()).toBe("");
  act(() => void vi.advanceTimersByTime(15_000));
  expect(find("p").innerText).toContain("The server hasn't answered yet.");
  expect(find("button").innerText.trim()).toBe("");
});
