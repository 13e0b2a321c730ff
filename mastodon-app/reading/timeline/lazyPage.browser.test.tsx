/*
 * Draws lazy pages whose code arrives when the test resolves their promise, and checks that the
 * focus moves to the arrived page, but stays in a field that already has it.
 */
import type { ComponentType } from "preact";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it } from "vitest";
import { msg } from "../../core/i18n/t.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { lazyPage } from "./lazyPage.tsx";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
});
afterEach(clearPage);

const Page = () => <div id="page" class="deck-container" tabIndex={-1} />;

it("says what is on its way, then hands the keys to the page, but not from somebody who types", async () => {
  // Each load leaves its resolver here: entry 0 belongs to the first page, entry 1 to the second.
  const arrivals: ((page: ComponentType) => void)[] = [];
  const Coming = lazyPage(
    msg("Filters"),
    () => new Promise<ComponentType>((resolve) => arrivals.push(resolve)),
  );
  draw(<Coming />);
  await expect.poll(() => document.querySelector("h1")?.textContent).toBe("Filters");
  await act(async () => arrivals[0]?.(Page));
  await expect.poll(() => document.activeElement?.id).toBe("page");

  const Later = lazyPage(msg("Lists"), () => new Promise<ComponentType>((resolve) => arrivals.push(resolve)));
  draw(
    <>
      <input id="field" />
      <Later />
    </>,
  );
  document.getElementById("field")?.focus();
  await act(async () => arrivals[1]?.(Page));
  // The field has the focus already, so a poll would pass at once; the wait gives a late change of
  // focus time to show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(document.activeElement?.id).toBe("field");
});
