/*
 * Mounts useMutedAtFirst under two fake contexts whose values come from one React state, then
 * changes that state step by step and checks what the hook returns. The test reaches the state
 * through page.change, which Providers sets while rendering, so the hook must be rendered before
 * the first change.
 */
import { type ReactNode, useState } from "react";
import { expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { type MuteList, MuteListContext } from "../../providers/contexts/MuteListContext.ts";
import { NostrContext } from "../../providers/contexts/NostrContext.ts";
import { createNostrValue } from "../../providers/testProviders.tsx";
import { useMutedAtFirst } from "./useMutedAtFirst.ts";

const doNothing = async () => {};

interface State {
  pubkey: string;
  listPubkey: string | null;
  muted: string[];
}

/** What the test does to the account and its list. */
const page = { change: (_: Partial<State>) => {} };

function Providers({ children }: { children: ReactNode }) {
  // Starts with account a whose list has no owner yet, though a public entry is already visible:
  // the hook must not take that partial list.
  const [state, setState] = useState<State>({ pubkey: "a", listPubkey: null, muted: ["public"] });
  // Merges the changes into the latest state, so each step of the test names only what differs
  // from the one before.
  page.change = (changes) => setState((known) => ({ ...known, ...changes }));
  const muteList: MuteList = {
    mutePubkeySet: new Set(state.muted),
    listPubkey: state.listPubkey,
    changing: false,
    getMutePubkeys: () => state.muted,
    getMuteType: () => "public",
    mutePubkeyPublicly: doNothing,
    mutePubkeyPrivately: doNothing,
    unmutePubkey: doNothing,
    switchToPublicMute: doNothing,
    switchToPrivateMute: doNothing,
  };
  return (
    <NostrContext value={createNostrValue({ pubkey: state.pubkey })}>
      <MuteListContext value={muteList}>{children}</MuteListContext>
    </NostrContext>
  );
}

test("rows wait for the private part, stay through later changes, and never outlive their account", async () => {
  const { result, act } = await renderHook(useMutedAtFirst, { wrapper: Providers });
  // Waits for the re-render inside act before reading, so that the value returned belongs to the
  // new state.
  const show = async (changes: Partial<State>) => {
    await act(() => page.change(changes));
    return result.current;
  };
  // From here: a's list becomes readable and both entries are taken; losing one changes nothing;
  // switching to b hides a's rows at once; b's empty list is taken as empty, and the first filled
  // one then replaces it.
  expect(result.current).toBeUndefined();
  expect(await show({ listPubkey: "a", muted: ["private", "public"] })).toEqual(["private", "public"]);
  expect(await show({ muted: ["public"] })).toEqual(["private", "public"]);
  expect(await show({ pubkey: "b" })).toBeUndefined();
  expect(await show({ listPubkey: "b", muted: [] })).toEqual([]);
  expect(await show({ muted: ["other"] })).toEqual(["other"]);
});
