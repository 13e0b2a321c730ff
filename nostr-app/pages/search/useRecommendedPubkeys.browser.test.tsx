/*
 * Runs the hook in a browser inside hand-made contexts and follows one user through growth of the
 * web of trust, a shuffle, a switch of account and a logout. The test drives everything through
 * `page.change`, which replaces the state of Providers. The steps build on each other: each
 * expectation depends on what the hook drew before, so they can't be reordered.
 */
import { type ReactNode, useState } from "react";
import { expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { FollowListContext } from "../../providers/contexts/FollowListContext.ts";
import { NostrContext } from "../../providers/contexts/NostrContext.ts";
import { type UserTrust, UserTrustContext } from "../../providers/contexts/UserTrustContext.ts";
import { createNostrValue } from "../../providers/testProviders.tsx";
import { PageActiveContext } from "../../ui/navigation/PageActiveContext.ts";
import { useRecommendedPubkeys } from "./useRecommendedPubkeys.ts";

const doNothing = async () => {};

/**
 * What a step of the test can change; it replaces the former state as a whole.
 */
interface State {
  pubkey: string | null;
  /** The web of trust, which hands out new functions each time it grows. */
  people: string[];
  /**
   * Left out, it counts as false, so the page may fill up again.
   */
  isActive?: boolean;
}
/**
 * Providers puts its state setter here while rendering, which lets the test reach it from outside
 * React.
 */
const page = { change: (_: State) => {} };

function Providers({ children }: { children: ReactNode }) {
  const [{ pubkey, people, isActive = false }, setState] = useState<State>({ pubkey: "a", people: [] });
  page.change = setState;
  // Built anew at each render of Providers, so each change of state brings a new
  // `pickRecommendedPubkeys`. The hook takes that new identity as the sign to ask again.
  const trust: UserTrust = {
    minTrustScore: 0,
    minTrustScoreMap: {},
    getMinTrustScore: () => 0,
    updateMinTrustScore: () => {},
    isUserTrusted: () => true,
    isSpammer: async () => false,
    meetsMinTrustScore: async () => true,
    // Keeps the order of `people` instead of picking at random, so results can be compared
    // exactly.
    pickRecommendedPubkeys: (count, excluded) =>
      people.filter((person) => !excluded.has(person)).slice(0, count),
  };
  return (
    <NostrContext value={createNostrValue({ pubkey })}>
      <FollowListContext
        value={{ followingSet: new Set(["friend"]), follow: doNothing, unfollow: doNothing }}
      >
        <UserTrustContext value={trust}>
          <PageActiveContext value={isActive}>{children}</PageActiveContext>
        </UserTrustContext>
      </FollowListContext>
    </NostrContext>
  );
}

test("people come once the web of trust has grown, and never from the account before", async () => {
  const { result, act } = await renderHook(useRecommendedPubkeys, { wrapper: Providers });
  // Returns what the hook shows once React has worked off the change.
  const show = async (state: State) => {
    await act(() => page.change(state));
    return result.current.pubkeys;
  };
  expect(result.current.pubkeys).toEqual([]);
  // Somebody reads what stands below.
  expect(await show({ pubkey: "a", people: ["x"], isActive: true })).toEqual([]);
  // "a" is the user and "friend" is followed already, so both are excluded and x and y remain.
  expect(await show({ pubkey: "a", people: ["a", "friend", "x", "y"] })).toEqual(["x", "y"]);
  // It goes on growing: who is on view stays.
  expect(await show({ pubkey: "a", people: ["z", "x", "y"] })).toEqual(["x", "y"]);
  // A shuffle draws at once, even though people are on view, and so brings in z.
  await act(() => result.current.shuffle());
  expect(result.current.pubkeys).toEqual(["z", "x", "y"]);

  // The switch only empties the list and remembers the present function as asked. The same people
  // are therefore not drawn for "b", although the page is not active.
  expect(await show({ pubkey: "b", people: ["z", "x", "y"] })).toEqual([]);
  // A new function has arrived since the switch, so now the hook draws for "b".
  expect(await show({ pubkey: "b", people: ["v"] })).toEqual(["v"]);
  expect(await show({ pubkey: null, people: ["w"] })).toEqual([]);
});
