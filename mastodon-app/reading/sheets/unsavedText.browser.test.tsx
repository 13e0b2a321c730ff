/*
 * Puts the sheets for notes, reports, collections, lists and filters through slow, failing and
 * unanswered requests in a browser. A stubbed server takes the place of the network, and a test
 * often holds back its answer in order to look at the sheet in between. The cases cover a sheet
 * that is being saved, a limit set by the server, a page that ends before the answer, and a note
 * that arrives late.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { clearPage, draw, endPage, find } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { CollectionAddEditSheet } from "../collections/CollectionAddEditSheet.tsx";
import { PrivateNoteSheet } from "../people/PrivateNoteSheet.tsx";
import { FiltersAddEdit } from "../places/filters/FiltersAddEdit.tsx";
import { ListAddEditSheet } from "../places/ListAddEditSheet.tsx";
import { ReportModal } from "./ReportModal.tsx";

const ann = {
  id: "2",
  acct: "ann",
  username: "ann",
  emojis: [],
  fields: [],
} as unknown as mastodon.v1.Account;
const close = vi.fn();

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
});
afterEach(() => {
  clearPage();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test.each([
  ["a note", <PrivateNoteSheet account={ann} onRelationshipChange={() => {}} onClose={close} />],
  ["a report", <ReportModal account={ann} onClose={close} />],
  ["a collection", <CollectionAddEditSheet onClose={close} />],
])(
  "%s can't be closed by a slip while it is being saved, and keeps its text when that fails",
  async (_, sheet) => {
    vi.spyOn(window, "alert").mockReturnValue();
    // Holds the resolver of the waiting POST. Once it is defined, the request is known to have
    // gone out.
    let answer: ((response: Response) => void) | undefined;
    stubServer(({ method }) => (method === "POST" ? new Promise((resolve) => (answer = resolve)) : []));
    draw(sheet);
    // The report needs a category before it can be submitted. A sheet without radio buttons passes
    // over this step.
    document.querySelector<HTMLElement>("input[type=radio]")?.click();
    for (const field of document.querySelectorAll<HTMLInputElement>("input[type=text], textarea")) {
      // Set directly, without an input event, so the text stands in the field alone and a redraw
      // could lose it.
      field.value = "Long words";
    }
    await act(async () => find("button[type=submit]").click());
    await expect.poll(() => answer).toBeDefined();
    // The POST is still open here, so the sheet must offer no way to close it. The button has to
    // come back after the 503 below.
    expect(document.querySelector(".sheet-close")).toBeNull();
    answer?.(Response.json({ error: "No" }, { status: 503 }));
    await expect.poll(() => document.querySelector(".sheet-close")).not.toBeNull();
    expect(find<HTMLTextAreaElement>("textarea").value).toBe("Long words");
    expect(close).not.toHaveBeenCalled();
  },
);

test.each([
  ["list", <ListAddEditSheet onClose={close} />],
  ["filter", <FiltersAddEdit listed={[]} onClose={close} />],
  ["collection", <CollectionAddEditSheet onClose={close} />],
])("whoever has as many as the server allows is told so of the next %s", async (_, sheet) => {
  const tell = vi.spyOn(window, "alert").mockReturnValue();
  const error = "You have reached the limit";
  stubServer(({ method }) => (method === "POST" ? Response.json({ error }, { status: 422 }) : []));
  draw(sheet);
  await userEvent.fill(find("input[type=text]"), "Boats");
  await userEvent.click(find("button[type=submit]"));
  // The message may come as an alert or stand in the page, so both are searched together.
  await expect.poll(() => `${tell.mock.calls} ${document.body.textContent}`).toContain(error);
});

test.each([
  ["list", "title", <ListAddEditSheet onClose={close} />],
  ["filter", "title", <FiltersAddEdit listed={[]} onClose={close} />],
  ["collection", "name", <CollectionAddEditSheet onClose={close} />],
])("a %s is made once, though the page ends before the answer", async (_, field, sheet) => {
  // What the server has stored. A POST adds to it but is never answered, while later reads do show
  // the entry, as when a connection is lost after the server has done its work.
  const made: object[] = [];
  const requests = stubServer(({ method, url }) => {
    if (method !== "POST") return url.pathname.endsWith("/collections") ? { collections: made } : made;
    made.push({ id: "9", [field]: "Boats", keywords: [], context: [] });
    return new Promise(() => {});
  });
  const make = async (title: string) => {
    draw(<ModalSheet>{sheet}</ModalSheet>);
    await userEvent.fill(find("input[type=text]"), title);
    await act(async () => find("button[type=submit]").click());
  };
  // The paths of the writes in the order they were sent; reads are left out.
  const listWrites = () => requests.filter(({ method }) => method !== "GET").map(({ url }) => url.pathname);
  // A path ending in "s" is the collection itself, where something new is made; one ending in
  // "s/9" changes the entry with the id 9.
  const [isMade, isChanged] = [expect.stringMatching(/s$/), expect.stringMatching(/s\/9$/)];
  await make("Boats");
  await expect.poll(() => made).toHaveLength(1);
  endPage();
  await make("Boats");
  // The second attempt under the same title must find the stored entry and change it, not make a
  // twin.
  await expect.poll(listWrites).toEqual([isMade, isChanged]);
  // Somebody has found it meanwhile, and wants another one.
  endPage();
  await make("Ships");
  // Another title means another thing, so this time a third write makes a new entry.
  await expect.poll(listWrites).toEqual([isMade, isChanged, isMade]);
});

test.each([
  ["", "Met in Ghent"],
  ["Likes tea", "Met in Ghent\nLikes tea"],
])("a private note that was written elsewhere isn't lost when one writes %j", async (written, expected) => {
  // A placeholder for the type checker: the Promise constructor runs its callback at once, so the
  // next line already puts the real resolver here.
  let answer = (_: object[]) => {};
  const relationships = new Promise<object[]>((resolve) => (answer = resolve));
  stubServer(() => relationships);
  // Plays the part of the page around the sheet: a note reported by the sheet comes back to it as
  // a prop.
  function Profile() {
    const [note, setNote] = useState("");
    return (
      <PrivateNoteSheet
        account={ann}
        note={note}
        onRelationshipChange={(now) => setNote(now.note ?? "")}
        onClose={close}
      />
    );
  }
  draw(<Profile />);
  const field = find<HTMLTextAreaElement>("textarea");
  // Typed while the server's answer is still held back, so that the note from elsewhere meets a
  // field already in use. With an empty case the field stays untouched.
  if (written) await userEvent.fill(field, written);
  answer([{ id: ann.id, note: "Met in Ghent" }]);
  // The note from elsewhere comes first and the typed words follow on a new line.
  await expect.poll(() => field.value).toBe(expected);
});
