import { afterEach, expect, it, vi } from "vitest";
import { focusDeck } from "./focusDeck.ts";

afterEach(() => {
  vi.useRealTimers();
  document.body.innerHTML = "";
});

it("a page hears its keys at once, and keeps the post that was chosen meanwhile", () => {
  vi.useFakeTimers();
  document.body.innerHTML =
    '<main class="deck-container" tabindex="-1"><a href="#/s/1">A post</a></main><button>Compose</button>';
  const [page, post, button] = document.querySelectorAll<HTMLElement>("main, a, button");
  focusDeck();
  expect(document.activeElement).toBe(page);
  post?.focus();
  vi.runAllTimers();
  expect(document.activeElement).toBe(post);

  button?.focus();
  focusDeck();
  vi.runAllTimers();
  expect(document.activeElement).toBe(page);
});

it.each([
  [
    "the column that was read",
    '<section id="read" class="deck-container focus" tabindex="-1"></section>',
    "",
  ],
  ["the page over the columns", "", '<main id="read" class="deck-container" tabindex="-1"></main>'],
  [
    "the sheet over them",
    "",
    '<div id="modal-container"><div><section id="read" tabindex="-1"></section></div></div>',
  ],
])("with columns gives the keyboard back to %s", (_, column, over) => {
  document.body.innerHTML = `<div id="columns"><section class="deck-container" tabindex="-1"></section>${column}</div>${over}`;
  focusDeck();
  expect(document.activeElement?.id).toBe("read");
});
