import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { loadEmojiCatalog } from "../../services/emoji/emojiCatalog.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { loadExpressionPicker } from "../emoji/LazyExpressionPicker.tsx";
import { ComposerProvider } from "./ComposerProvider.tsx";
import { loadComposerBody } from "./loadComposerBody.ts";

vi.mock(import("../../services/util/fetchCode.ts"), { spy: true });
vi.mock(import("../../services/emoji/emojiCatalog.ts"), { spy: true });

test("the editor and the emoji come as soon as the page has time, also when they could not be had at first", async () => {
  // The page may lose its network at any time: nothing waits for a clock.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const attempts = () => [
    ...[loadComposerBody, loadExpressionPicker].map(
      (part) => vi.mocked(fetchCode).mock.calls.filter(([load]) => load === part).length,
    ),
    vi.mocked(loadEmojiCatalog).mock.calls.length,
  ];
  vi.mocked(fetchCode).mockRejectedValue(new Error("No network"));
  vi.mocked(loadEmojiCatalog).mockRejectedValue(new Error("No network"));
  const { wrapper, page } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <ComposerProvider>Notes</ComposerProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  expect(attempts()).toEqual([0, 0, 0]);
  page.logIn({ pubkey: createPerson().pubkey });
  await expect.poll(attempts).toEqual([1, 1, 1]);
  window.dispatchEvent(new Event("online"));
  await expect.poll(attempts).toEqual([2, 2, 2]);
});
