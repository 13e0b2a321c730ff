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
