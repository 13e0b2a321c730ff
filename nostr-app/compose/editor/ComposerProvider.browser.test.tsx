import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { ComposerProvider } from "./ComposerProvider.tsx";
import { loadComposerBody } from "./loadComposerBody.ts";

vi.mock(import("../../services/util/fetchCode.ts"), { spy: true });

test("the editor's code comes as soon as the page has time, also when it could not be had at first", async () => {
  // The page may lose its network at any time: nothing waits for a clock.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const attempts = () => vi.mocked(fetchCode).mock.calls.filter(([load]) => load === loadComposerBody).length;
  vi.mocked(fetchCode).mockRejectedValue(new Error("No network"));
  const { wrapper, page } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <ComposerProvider>Notes</ComposerProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  expect(attempts()).toBe(0);
  page.logIn({ pubkey: createPerson().pubkey });
  await expect.poll(attempts).toBe(1);
  window.dispatchEvent(new Event("online"));
  await expect.poll(attempts).toBe(2);
});
