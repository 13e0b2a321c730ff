/*
 * Checks that a deletion hides an event along with its older versions, and that one announced by
 * another tab arrives, too.
 */
import { expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createPerson } from "../services/client/testClient.ts";
import { useDeletedEvent } from "./contexts/DeletedEventContext.ts";
import { DeletedEventProvider } from "./DeletedEventProvider.tsx";

test("a deletion hides all versions so far, and not the ones that follow", async () => {
  const { result, act } = await renderHook(useDeletedEvent, { wrapper: DeletedEventProvider });
  const { sign } = createPerson();
  // Three versions of one article, with the same author, kind and `d` tag. Deleting the one dated
  // 2 has to hide 1 and 2 and leave 3.
  const [older, deleted, newer] = [1, 2, 3].map((created_at) =>
    sign({ kind: 30023, tags: [["d", "article"]], created_at }),
  );
  if (!older || !deleted || !newer) throw new Error("Nothing to delete");
  await act(() => result.current.addDeletedEvent(deleted));
  expect([older, deleted, newer].map((event) => result.current.isEventDeleted(event))).toEqual([
    true,
    true,
    false,
  ]);
});

test("what was deleted in another tab goes, too", async () => {
  const { result } = await renderHook(useDeletedEvent, { wrapper: DeletedEventProvider });
  const note = createPerson().sign({ kind: 1 });
  // A channel doesn't hear its own messages, but others of the same name in the page do, so a
  // second one can play the other tab.
  const otherTab = new BroadcastChannel("corvane:deletions");
  otherTab.postMessage(note);
  await expect.poll(() => result.current.isEventDeleted(note)).toBe(true);
  otherTab.close();
});
