/*
 * Checks the list of actions without drawing a menu: each test builds it from stubs, finds an
 * entry by its label and calls `run`. One follows the question before a deletion, the other the
 * toast during a slow save.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createNostrValue, MUTE_LIST } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { getNoteActions, type NoteActionDeps } from "./noteActions.ts";

/**
 * The user's key differs from those of the people whom the tests create, so their notes count as
 * somebody else's and can be muted. `checkLogin` goes straight on to the action.
 */
const DEPS: NoteActionDeps = {
  nostr: createNostrValue({ pubkey: "a".repeat(64), checkLogin: async (action) => action?.() }),
  muteList: MUTE_LIST,
  bookmarks: { addBookmark: async () => {}, removeBookmark: async () => {} },
  pinList: { pinnedEventHexIdSet: new Set(), pin: async () => {}, unpin: async () => {} },
  republishActions: [],
  openDialog: () => {},
};

test("a slip of the finger deletes no note", async () => {
  // The first question is answered with no, the second with yes.
  const confirm = vi.spyOn(window, "confirm").mockReturnValueOnce(false).mockReturnValueOnce(true);
  onTestFinished(() => confirm.mockRestore());
  const juno = createPerson();
  const attemptDelete = vi.fn(async () => {});
  // Signed by the same person who is logged in, as only one's own notes offer deletion.
  const actions = getNoteActions(juno.sign({ content: "Soup" }), {
    ...DEPS,
    nostr: createNostrValue({ pubkey: juno.pubkey, attemptDelete }),
  });
  const deleting = actions.find(({ label }) => label === "Try deleting this note");
  await deleting?.run?.();
  expect(attemptDelete).not.toHaveBeenCalled();
  await deleting?.run?.();
  expect(attemptDelete).toHaveBeenCalledOnce();
});

test.each(["Bookmark", "Mute user privately", "Mute user publicly"])(
  "while relays take their time, '%s' says that it is being saved",
  async (label) => {
    // The value stands for the toast's id, which `dismiss` has to receive at the end.
    const loading = vi.spyOn(toast, "loading").mockReturnValue("saving");
    const dismiss = vi.spyOn(toast, "dismiss").mockReturnValue();
    onTestFinished(() => void vi.restoreAllMocks());
    // Stays pending until the test resolves it, which plays the part of slow relays.
    const answer = Promise.withResolvers<void>();
    const save = () => answer.promise;
    const actions = getNoteActions(createPerson().sign({ content: "Soup" }), {
      ...DEPS,
      muteList: { ...MUTE_LIST, mutePubkeyPrivately: save, mutePubkeyPublicly: save },
      bookmarks: { addBookmark: save, removeBookmark: save },
    });
    // Not awaited, as the save can't end before the answer further down.
    void actions.find((action) => action.label === label)?.run?.();
    await expect.poll(() => loading.mock.calls).toEqual([["Saving..."]]);
    answer.resolve();
    await expect.poll(() => dismiss.mock.calls).toEqual([["saving"]]);
  },
);
