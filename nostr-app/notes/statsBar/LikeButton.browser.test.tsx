/*
 * Tests the like button in a browser, with quick reactions on and with relays whose answers are
 * held back. `drawButton` renders a new note and hands out two promises, one for the fetched
 * statistics and one for the publishing. Each test settles them in the order it needs, or leaves
 * them open, and so plays a silent relay, a fast one or a like from another device.
 */
import type { NostrEvent } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { localStorageService } from "../../services/singletons.ts";
import type { StuffStats } from "../stats/stuffStats.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { LikeButton } from "./LikeButton.tsx";

const ME = "e".repeat(64);

// Settings and spies would otherwise carry over into the next test.
afterEach(() => {
  localStorageService.setQuickReaction(false);
  localStorageService.setQuickReactionEmoji("+");
  vi.restoreAllMocks();
});

let serial = 0;
/**
 * The statistics service is shared by all tests, so a repeated id would bring back old likes. The
 * tenth id is 63 zeros and an "a".
 */
const createId = () => (++serial).toString(16).padStart(64, "0");

/** A note of which no relay has told anything yet. */
async function drawButton() {
  localStorageService.setQuickReaction(true);
  const note = createFakeEvent({ id: createId() });
  // Until a test resolves it, this is a relay that hasn't answered.
  const answer = Promise.withResolvers<{ updatedAt?: number }>();
  vi.spyOn(stuffStatsService, "fetchStuffStats").mockReturnValue(answer.promise);
  const sending = Promise.withResolvers<NostrEvent>();
  const publish = vi.fn(() => sending.promise);
  // Serves both as what `publish` gives back and as a like that comes from elsewhere.
  const reaction = createFakeEvent({
    id: createId(),
    pubkey: ME,
    kind: 7,
    content: "+",
    tags: [["e", note.id]],
  });
  const { wrapper: Providers, page: account } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <LikeButton stuff={note} />
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  // There is an account, so `checkLogin` runs the action directly.
  account.logIn({ pubkey: ME, publish, checkLogin: async (action) => action?.() });
  return { answer, sending, publish, reaction, button: page.getByRole("button", { name: "Like" }) };
}

// `answer` stays open to the end, so publishing can't depend on it. The count is 1 before and
// after sending: the like mustn't be counted both as unsent and as sent.
test("a like shows at once, and goes out although a relay stays silent", async () => {
  const { sending, publish, reaction, button } = await drawButton();
  await button.click();
  await expect.element(button).toHaveAccessibleName("Like: 1");
  await expect.poll(() => publish.mock.calls.length).toBe(1);
  sending.resolve(reaction);
  await expect.element(button).toBeEnabled();
  await expect.element(button).toHaveAccessibleName("Like: 1");
});

test("a double click likes once, however fast the relays are", async () => {
  const { answer, sending, publish, reaction, button } = await drawButton();
  // Both promises are settled before the click, so the first like may be through when the second
  // click comes.
  answer.resolve({});
  sending.resolve(reaction);
  await button.dblClick();
  await expect.element(button).toHaveAccessibleName("Like: 1");
  expect(publish).toHaveBeenCalledOnce();
});

test("a quick reaction doesn't tell whose emoji it is", async () => {
  const wave = { shortcode: "wave", url: "https://m.example/wave.png" };
  // The address of the set contains the pubkey of its owner, and must not appear in what is
  // published.
  localStorageService.setQuickReactionEmoji({ ...wave, setAddress: `30030:${"a".repeat(64)}:mine` });
  const { answer, publish, button } = await drawButton();
  answer.resolve({});
  await button.click();
  // Before the first call there is nothing to search, and the poll tries again.
  await expect.poll(() => JSON.stringify(publish.mock.lastCall)).toContain('["emoji","wave",');
  expect(JSON.stringify(publish.mock.lastCall)).not.toContain("30030");
});

test("with quick reactions the keyboard, which can't hold a button, leads to the choice, and goes on where it was", async () => {
  const { answer, publish, button } = await drawButton();
  answer.resolve({});
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  const choice = page.getByRole("button", { name: "🫂" });
  await expect.element(choice).toBeVisible();
  // Opening the choice sends nothing yet.
  expect(publish).not.toHaveBeenCalled();

  choice.element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(choice).not.toBeInTheDocument();
  await expect.element(button).toHaveFocus();
  await expect.element(button).toHaveAttribute("aria-busy", "true");
  // `sending` is still open, so the button is busy: this second Enter may neither publish again
  // nor open the choice.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => publish).toHaveBeenCalledOnce();
  expect(choice.query()).toBeNull();
});

test("what was liked on another device is not liked a second time", async () => {
  const { answer, publish, reaction, button } = await drawButton();
  await button.click();
  // Arrives after the click but before the answer, while the own like is shown and not yet sent.
  stuffStatsService.updateStuffStatsByEvents([reaction]);
  answer.resolve({});
  await expect.element(button).toBeEnabled();
  await expect.element(button).toHaveAccessibleName("Like: 1");
  expect(publish).not.toHaveBeenCalled();
});

test("nor what was liked there since this page has asked", async () => {
  const { answer, publish, reaction, button } = await drawButton();
  // Seconds, an hour ago: the statistics are known, but a newer like can be missing from them.
  let stats: StuffStats = { updatedAt: Date.now() / 1000 - 3600 };
  // The getter gives the same object until the test replaces it. `useSyncExternalStore` compares
  // by identity and would go on rendering if each call made a new one.
  vi.spyOn(stuffStatsService, "getStuffStats").mockImplementation(() => stats);
  await button.click();
  stats = { ...stats, likes: [{ ...reaction, eventId: "", emoji: "+" }] };
  answer.resolve({});
  await expect.element(button).toBeEnabled();
  await expect.element(button).toHaveAccessibleName("Like: 1");
  expect(publish).not.toHaveBeenCalled();
});

test("a like that can't be sent is taken back in words", async () => {
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  const { answer, sending, button } = await drawButton();
  await button.click();
  answer.resolve({});
  sending.reject(new Error("No relay took it"));
  await expect.poll(() => showError.mock.calls[0]?.[0]).toBe("Failed to like: No relay took it");
  // The name has no number any more, so the like that was shown at once is gone from the count
  // too.
  await expect.element(button).toHaveAccessibleName("Like");
});
