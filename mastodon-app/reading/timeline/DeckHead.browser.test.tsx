import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { DeckHead } from "./DeckHead.tsx";

afterEach(clearPage);

it("lets the button for news be pressed also when it has gone up itself", async () => {
  const showNews = vi.fn();
  draw(
    <DeckHead isHidden>
      <button type="button" class="updates-button" onClick={showNews}>
        New posts
      </button>
    </DeckHead>,
  );
  await userEvent.click(page.getByText("New posts"));
  expect(showNews).toHaveBeenCalledOnce();
});

it("keeps its buttons on a phone however long the name of a list or hashtag is", async () => {
  await page.viewport(390, 700);
  draw(
    <DeckHead
      title={
        <h1>
          {"Ferns".repeat(40)} {"and moss ".repeat(20)}
          <small>{"one.example".repeat(20)}</small>
        </h1>
      }
      end={<button type="button">More</button>}
    />,
  );
  for (const button of document.querySelectorAll(".deck-head :is(button, a)")) {
    const { left, right } = button.getBoundingClientRect();
    expect([left >= 0, right <= 390]).toEqual([true, true]);
  }
});

it("shows a title whole that is longer in some languages", async () => {
  await page.viewport(390, 700);
  draw(<DeckHead title={<h1>Publicaciones programadas</h1>} end={<button type="button">More</button>} />);
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = page.getByRole("heading").element();
  // Letters of some fonts reach a little below their line; a line that is cut off would be 38 px.
  expect([scrollWidth <= clientWidth, scrollHeight < clientHeight + 10]).toEqual([true, true]);
});

it("a double press on it loads anew, and selects no word", async () => {
  const reload = vi.fn();
  draw(<DeckHead title={<h1>Lanterns</h1>} onDoublePress={reload} />);
  await userEvent.dblClick(page.getByRole("heading"));
  expect([reload.mock.calls.length, String(getSelection())]).toEqual([1, ""]);
});

it("can be seen to load", () => {
  const isMarked = (isLoading: boolean) => {
    draw(<DeckHead isLoading={isLoading} />);
    return getComputedStyle(find(".deck-head"), "::before").height === "2px";
  };
  expect([isMarked(true), isMarked(false)]).toEqual([true, false]);
});
