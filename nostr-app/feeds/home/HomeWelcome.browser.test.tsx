/*
 * Checks that drawing the welcome settles `afterFirstNotes`, although no note is ever shown.
 */
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { afterFirstNotes, expectFirstNotes } from "../../services/util/firstNotes.ts";
import { PrimaryPageContext } from "../../ui/navigation/PrimaryPageContext.ts";
import { HomeWelcome } from "./HomeWelcome.tsx";

afterEach(() => void vi.useRealTimers());

test("while a visitor reads the welcome the code of other pages comes, since there are no notes to wait for", async () => {
  // Only `setTimeout` is faked, and only around the next call: a timer started there never fires,
  // so the promise cannot settle by mere waiting and the welcome has to do it.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  expectFirstNotes();
  vi.useRealTimers();
  const { wrapper } = createTestProviders();
  await render(
    <PrimaryPageContext value={{ navigate: () => {}, current: "home", display: true }}>
      <HomeWelcome />
    </PrimaryPageContext>,
    { wrapper },
  );
  await expect(afterFirstNotes()).resolves.toBeUndefined();
});
