/*
 * Tests when the time up to which notifications were seen is published, using a fake clock and a
 * publish function that records instead of sending. Each test opens a page with startPage, marks
 * notifications as seen through see, and moves time, visibility, account or connection. It then
 * compares the list told, whose minutes count from the start of the clock.
 */
import { generateSecretKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createPerson } from "../../services/client/testClient.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import { NsecSigner } from "../signers/NsecSigner.ts";
import { createNotificationsSeen } from "./notificationsSeen.ts";

const START = 1.8e9;
const MINUTE = 60_000;

// The clock starts exactly at START, so a draft made two minutes later has START + 120 as its time
// and is recorded as minute 2.
beforeEach(() => void vi.useFakeTimers({ now: START * 1000 }));
afterEach(() => void vi.useRealTimers());

function openAccount(signerType: AccountPointer["signerType"] = "nsec") {
  const key = new NsecSigner();
  key.open(generateSecretKey());
  const { pubkey, signer } = createPerson();
  return { account: { pubkey, signerType }, signer: signerType === "nsec" ? key : signer };
}

/** `told` has who was said to have seen the notifications, and up to which minute. */
function startPage(first = openAccount()) {
  let current = first;
  let isLineLost = false;
  const told: [who: unknown, minute: number][] = [];
  const { updateNotificationsSeenAt, followVisibility } = createNotificationsSeen({
    storage: { getDisableNotificationSync: () => false },
    getCurrent: () => current,
    setNotificationsSeen: () => Math.floor(Date.now() / 1000),
    publish: async (draft: DraftEvent) => {
      // Throws before recording, so told holds only marks that were accepted.
      if (isLineLost) throw new Error("Too few relays accepted the event");
      told.push([current, (draft.created_at - START) / 60]);
      return createPerson().sign(draft);
    },
  });
  onTestFinished(followVisibility());
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(false);
  return {
    told,
    see: updateNotificationsSeenAt,
    choose: (account: typeof first) => {
      current = account;
    },
    loseLine: (isLost: boolean) => {
      isLineLost = isLost;
    },
    // The value changes before the event is sent, since a listener may read document.hidden right
    // away.
    show: (isShown: boolean) => {
      isHidden.mockReturnValue(!isShown);
      document.dispatchEvent(new Event("visibilitychange"));
    },
  };
}

test("what was seen soon after the last mark follows when ten minutes are over, with its own time", async () => {
  const me = openAccount("bunker");
  const { told, see } = startPage(me);
  await see();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  await see();
  await vi.advanceTimersByTimeAsync(7 * MINUTE);
  // Nine minutes after the first mark the second is still held back; once ten are over it follows,
  // dated minute 2, when it was seen.
  expect(told).toEqual([[me, 0]]);
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(told.slice(1)).toEqual([[me, 2]]);
});

// An nsec signer can sign without asking, so leaving tells at minute 3. With nip-07 nothing more
// is told in these four minutes.
test.each([
  ["nsec", [0, 3]],
  ["nip-07", [0]],
] as const)(
  "who leaves the page tells at once, where nobody is asked for that: %s",
  async (type, expected) => {
    const { told, see, show } = startPage(openAccount(type));
    await see();
    await vi.advanceTimersByTimeAsync(MINUTE);
    await see();
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    show(false);
    // They were in view until then.
    await see(true);
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(told.map(([, minute]) => minute)).toEqual(expected);
  },
);

test("nobody else says what an account has seen", async () => {
  const [me, other] = [openAccount(), openAccount()];
  const { told, see, choose, show } = startPage(me);
  await see();
  await vi.advanceTimersByTimeAsync(MINUTE);
  await see();
  // The pending mark belongs to the first account. It must not go out under the other one, but
  // waits until its owner is chosen again.
  choose(other);
  show(false);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(told).toEqual([[me, 0]]);
  choose(me);
  show(true);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(told.slice(1)).toEqual([[me, 1]]);
});

test("a mark that no relay has taken while the page was put away follows after the return", async () => {
  const { told, see, show, loseLine } = startPage();
  loseLine(true);
  show(false);
  await see(true);
  await vi.advanceTimersByTimeAsync(MINUTE);
  loseLine(false);
  show(true);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  // Sent once after the return, still dated minute 0, when the failed attempt was made.
  expect(told.map(([, minute]) => minute)).toEqual([0]);
});
