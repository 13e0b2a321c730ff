import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { corvaneTranslateService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { TranslateButton } from "./TranslateButton.tsx";

const { href } = window.location;

afterEach(() => {
  window.history.replaceState(null, "", href);
  vi.restoreAllMocks();
});

test.each([
  ["who waits is led to where one pays", false, 1],
  ["who has gone on stays there", true, 0],
])("when nothing is left to translate with, %s", async (_, goesOn, openedCount) => {
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  const answer = Promise.withResolvers<string>();
  vi.spyOn(corvaneTranslateService, "translate").mockReturnValue(answer.promise);
  const push = vi.fn();
  const { wrapper: Providers, page: account } = createTestProviders();
  await render(
    <Providers>
      <SecondaryPageContext value={{ push, pop: () => {} }}>
        <TranslateButton event={createFakeEvent({ kind: 1, content: "Лампа горит" })} />
      </SecondaryPageContext>
    </Providers>,
  );
  account.logIn({ pubkey: "a".repeat(64) });
  await page.getByRole("button", { name: "Translate" }).click();
  if (goesOn) window.history.replaceState(null, "", "#elsewhere");
  answer.reject(new Error("Insufficient balance."));
  await expect.poll(() => showError.mock.calls.length).toBe(1);
  expect(push).toHaveBeenCalledTimes(openedCount);
});
