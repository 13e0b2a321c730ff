import { expect, onTestFinished, test, vi } from "vitest";
import { createNostrValue, MUTE_LIST } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { getNoteActions } from "./noteActions.ts";

test("a slip of the finger deletes no note", async () => {
  const confirm = vi.spyOn(window, "confirm").mockReturnValueOnce(false).mockReturnValueOnce(true);
  onTestFinished(() => confirm.mockRestore());
  const juno = createPerson();
  const attemptDelete = vi.fn(async () => {});
  const actions = getNoteActions(juno.sign({ content: "Soup" }), {
    nostr: createNostrValue({ pubkey: juno.pubkey, attemptDelete }),
    muteList: MUTE_LIST,
    bookmarks: { addBookmark: async () => {}, removeBookmark: async () => {} },
    pinList: { pinnedEventHexIdSet: new Set(), pin: async () => {}, unpin: async () => {} },
    republishActions: [],
    openDialog: () => {},
  });
  const deleting = actions.find(({ label }) => label === "Try deleting this note");
  await deleting?.run?.();
  expect(attemptDelete).not.toHaveBeenCalled();
  await deleting?.run?.();
  expect(attemptDelete).toHaveBeenCalledOnce();
});
