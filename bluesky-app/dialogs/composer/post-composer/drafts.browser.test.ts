/*
 * Runs the real composer in a browser against a draft server held in memory. Each device has its
 * own media store and device name but shares that server, so a draft can be written on one,
 * changed or deleted behind its back, and opened on another. Sends are recorded instead of
 * published; a test that needs the outcome passes the recorded send to publishThread or calls its
 * callbacks. Most checks compare what the server holds afterwards with what the fields show.
 */
import "../../../styles/drafts.css";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { getLocalRefsFromDraft } from "../../../core/dataHelpers.ts";
import { scrollLocks } from "../../../core/page/scrollLocks.ts";
import { createOutage, createRefusal } from "../../../dataLayer/requests/fixture.ts";
import type { PostComposer } from "../post-composer.ts";
import { publishThread } from "./publishing.ts";
import {
  button,
  DraftServer,
  dialogTitle,
  hold,
  makeImage,
  makePost,
  newMediaStore,
  openComposer,
  texts,
  watchSends,
} from "./testKit.ts";

/**
 * The mock has to be hoisted, because vi.mock is moved above the imports and its factory would
 * otherwise use a variable that isn't set yet.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../../core/page/toasts.ts", () => ({ showToast }));

const toasts = () => showToast.mock.calls.map(([message]) => message);
const type = (keys: string) => userEvent.keyboard(keys);
const isOpen = (composer: PostComposer) => composer.isConnected && composer.dialog.open;

let server: DraftServer;
beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  // Failed saves and restorations log their errors, and many tests here provoke them.
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
  server = new DraftServer();
});
afterEach(() => {
  vi.restoreAllMocks();
  // This mock is made once for the whole run, so its calls are emptied for toasts() to start from
  // nothing.
  showToast.mockClear();
  // Composers and dialogs that a test left open would otherwise answer to the next test's button
  // lookups.
  for (const element of document.querySelectorAll("post-composer, drafts-dialog, dialog")) element.remove();
});

/** A browser with its own name and its own files. */
function createDevice(name: string) {
  // The store is made once per device, so composers opened later on the same device find its files
  // again.
  const mediaStore = newMediaStore();
  return {
    mediaStore,
    open: (api = {}) => {
      // All devices share one page and its localStorage. The name is therefore written at each
      // opening, and the device opened last is the current one.
      localStorage.setItem("tavrelDraftDeviceId", name);
      // Operations given by a test replace those of the server with the same name.
      return openComposer({ api: { ...server.operations, ...api }, mediaStore });
    },
  };
}

async function addImages(composer: PostComposer, ...names: string[]) {
  const [post] = composer.composition.posts;
  await composer.media.addImageFiles(post!.id, names.map(makeImage));
}
/** Resolves when everything is back; the text can be edited before. */
function restore(composer: PostComposer): Promise<void> {
  // Not awaited here: the texts are drawn before the first wait inside, so the field can take the
  // keyboard at once while files are still being read.
  const restored = composer.restoring.restoreFromDraft(server.drafts[0]!);
  composer.focusActivePost();
  return restored;
}
const getPaths = () => getLocalRefsFromDraft(server.drafts[0]!.draft);

// Follows one draft through four openings: two images from the phone, a corrected text and a third
// image from the computer, then both devices again. Each device can read only the images that it
// stored itself.
test("a draft of one device is edited on another, comes back with its images and goes when it is sent", async () => {
  const [phone, computer] = [createDevice("phone"), createDevice("computer")];
  const first = phone.open();
  await type("Tpyo");
  await addImages(first, "a.png", "b.png");
  await userEvent.click(button("Cancel"));
  await userEvent.click(button("Save draft"));
  await vi.waitFor(() => expect(first.isConnected).toBe(false));
  const paths = getPaths();
  expect(paths).toHaveLength(2);

  // Other clients let their users choose.
  server.drafts[0]!.draft.langs = ["ja"];
  const second = computer.open();
  await restore(second);
  // The computer has the words but neither of the phone's files, so the post shows no images and
  // keeps their names.
  expect([texts(), second.composition.posts[0]?.images]).toEqual([["Tpyo"], []]);
  await type("{Backspace>4/}Typo");
  await second.saving.saveDraft();
  // Whose files it needs
  expect(server.drafts[0]?.draft.deviceId).toBe("phone");
  await addImages(second, "c.png");
  await second.saving.saveDraft();
  expect(server.drafts[0]?.draft.deviceId).toBe("computer");
  // The new image stands first and the phone's two paths follow unchanged, so saving here lost
  // nothing that only the phone can read.
  expect(getPaths()).toHaveLength(3);
  expect(getPaths().slice(1)).toEqual(paths);
  const sends = watchSends(second);
  const sending = second.sending.send();
  // Two images are still unrestored, so the send waits for an answer and nothing has been recorded
  // yet.
  await vi.waitFor(() => expect(dialogTitle()).toBe("Post without the pictures?"));
  expect(sends).toEqual([]);
  await userEvent.click(button("Post without"));
  await sending;
  // The send names no draft, so publishing it would not delete the one that still holds the
  // pictures. The languages come from the draft.
  expect(sends[0]).toMatchObject({ draft: null, langs: ["ja"] });
  expect(server.drafts[0]?.draft.langs).toEqual(["ja"]);
  second.remove();

  const third = phone.open();
  await restore(third);
  const [post] = third.composition.posts;
  // Back on the phone its own two images return, and the computer's one stays as a name: 2
  // restored, 1 missing.
  expect([post?.text, post?.images.length, post?.unrestoredImages?.length]).toEqual(["Typo", 2, 1]);
  third.remove();
  const fourth = computer.open();
  // Leaves only the first item, which is the computer's own image. Now nothing is missing, so the
  // send goes out without a question and names the draft and its files for removal.
  server.drafts[0]!.draft.posts[0]!.embedGallery!.items.splice(1);
  await restore(fourth);
  const complete = watchSends(fourth);
  await fourth.sending.send();
  expect(complete[0]?.draft).toMatchObject({ draftId: "draft-1", localRefs: getPaths() });
});

// The account's preference allows followers in both cases. The second draft brings an empty list,
// which must not be mistaken for having no rules.
test.each([
  ["goes out under the account's rules of that moment when it has none", {}, [{ $type: "followers" }]],
  ["keeps the rules that it came with", { threadgateAllow: [] }, []],
])("a draft %s", async (_what, rules, sentUnder) => {
  const $type = "app.bsky.actor.defs#postInteractionSettingsPref";
  const getPreferences = vi.fn(async () => [{ $type, threadgateAllowRules: [{ $type: "followers" }] }]);
  const first = createDevice("phone").open({ getPreferences });
  await type("One");
  await first.saving.saveDraft();
  first.remove();
  // Saving must not write the account's rules into the draft, or later changes to them would no
  // longer reach it.
  expect(server.drafts[0]?.draft).not.toHaveProperty("threadgateAllow");
  Object.assign(server.drafts[0]!.draft, rules);
  const second = createDevice("computer").open({ getPreferences });
  // Restored and saved once more before the send, so that the rules have to survive a full round
  // through the composer.
  await restore(second);
  await second.saving.saveDraft();
  expect(server.drafts[0]?.draft).toMatchObject(rules);
  const sends = watchSends(second);
  await second.sending.send();
  expect(sends).toMatchObject([{ threadgateAllow: sentUnder }]);
});

// The first save gives the image its stored path, and the second finds that path and leaves the
// file alone. Both saves write to the same draft.
test("an image is stored once, however often its draft is saved", async () => {
  const device = createDevice("phone");
  const save = vi.spyOn(device.mediaStore, "save");
  const composer = device.open();
  await addImages(composer, "a.png");
  expect(await composer.saving.saveDraft()).toBe(true);
  await type("Words");
  expect(await composer.saving.saveDraft()).toBe(true);
  expect([save.mock.calls.length, server.drafts.length]).toEqual([1, 1]);
});

test("what is saved while a draft still comes back keeps all of its images and its quote", async () => {
  const device = createDevice("phone");
  const composer = device.open();
  await addImages(composer, "a.png", "b.png");
  composer.quotedRecord = { ...makePost("q"), $type: "app.bsky.embed.record#viewRecord", value: {} } as never;
  await composer.saving.saveDraft();
  composer.remove();
  const paths = getPaths();

  const blob = hold<null>();
  // This promise is not released in the test, so the images can't come back and the save has
  // nothing but their names to write.
  vi.spyOn(device.mediaStore, "readBlob").mockReturnValue(blob.promise);
  const prune = vi.spyOn(device.mediaStore, "delete");
  const restored = device.open();
  void restore(restored);
  await type("Meanwhile");
  // Sending is blocked as long as the restoration runs, while saving is not.
  await expect.element(button("Post")).toBeDisabled();
  expect(await restored.saving.saveDraft()).toBe(true);
  expect(getPaths()).toEqual(paths);
  expect(server.drafts[0]?.draft.posts[0]).toMatchObject({
    text: "Meanwhile",
    embedRecords: [{ record: { uri: makePost("q").uri } }],
  });
  // An update deletes files that the new version no longer names. Names of unrestored images must
  // count as still in use here.
  expect(prune).not.toHaveBeenCalled();
  // Text that is handed in from outside must not replace what stands in the field.
  restored.applyComposerInit({ text: "From a plugin", cursor: null });
  expect(texts()).toEqual(["Meanwhile"]);
});

test("a draft comes back past a video without a file, and a phone's keyboard letting go of a word is no edit", async () => {
  const device = createDevice("phone");
  const first = device.open();
  await type("One");
  await addImages(first, "a.png");
  await first.saving.saveDraft();
  first.remove();
  const { draft } = server.drafts[0]!;
  // The new first post has a video entry without a path. The loop over the posts has to get past
  // it to reach the image of the second post.
  draft.posts.unshift({ text: "Zero", embedVideos: [{}] } as never);
  const composer = device.open();
  await restore(composer);
  expect(composer.composition.posts.map(({ images }) => images.length)).toEqual([0, 1]);
  // The event arrives without any change of the text, so it must not mark the thread as edited.
  document.querySelector(".rich-text-input-editable")?.dispatchEvent(new CompositionEvent("compositionend"));
  expect(composer.composition.isDirty).toBe(false);
});

// With no draft to update, the save creates another and stores the image under a new path. The old
// path can't be reused, since the files of the lost draft are deleted right after.
test("a draft that was deleted elsewhere is saved anew, with its images", async () => {
  const device = createDevice("phone");
  const composer = device.open();
  await addImages(composer, "a.png");
  await composer.saving.saveDraft();
  const [path = ""] = getPaths();
  server.drafts = [];
  await type("More");
  expect(await composer.saving.saveDraft()).toBe(true);
  expect(server.drafts[0]).toMatchObject({ id: "draft-2", draft: { posts: [{ text: "More" }] } });
  expect(getPaths()).not.toContain(path);
  expect(await device.mediaStore.readBlob(getPaths()[0] ?? "")).not.toBeNull();
});

// The changed draft no longer matches what was saved here, so " two" goes into a new draft. The
// next save, with " three", updates that one: two drafts in the end, not three.
test("a draft that was changed elsewhere keeps that change; what is written here becomes its own draft", async () => {
  const phone = createDevice("phone").open();
  await type("One");
  await phone.saving.saveDraft();
  const [saved] = server.drafts;
  server.drafts = [{ ...saved!, draft: { ...saved!.draft, posts: [{ text: "Elsewhere" }] } }];
  await type(" two");
  expect(await phone.saving.saveDraft()).toBe(true);
  await type(" three");
  expect(await phone.saving.saveDraft()).toBe(true);
  const written = server.drafts.map(({ draft }) => draft.posts[0]?.text);
  // Sorted, because the order in which the server lists them doesn't matter here.
  expect(written.toSorted()).toEqual(["Elsewhere", "One two three"]);
});

// The first save reaches the server but its answer is lost. The second recognises that draft and
// tries to update it, which fails. The third gets through, still to the same draft. Had either
// retry created a draft, there would be more than one.
test("a draft whose answer got lost is saved once, also when the next try doesn't get through", async () => {
  const lost = createOutage();
  const createDraft = vi.fn(server.operations.createDraft).mockImplementationOnce(async (draft) => {
    await server.operations.createDraft(draft);
    throw lost;
  });
  const updateDraft = vi.fn(server.operations.updateDraft).mockRejectedValueOnce(lost);
  const composer = createDevice("phone").open({ createDraft, updateDraft });
  await type("One");
  await addImages(composer, "a.png");
  expect(await composer.saving.saveDraft()).toBe(false);
  expect(await composer.saving.saveDraft()).toBe(false);
  await type(" two");
  expect(await composer.saving.saveDraft()).toBe(true);
  expect(server.drafts.map(({ draft }) => draft.posts[0]?.text)).toEqual(["One two"]);
});

test("a thread whose sending failed is the same one when it comes back from its draft, another draft is not", async () => {
  const device = createDevice("phone");
  // Sends and then reports a failure the way the network would, so that the composer is free
  // again. Returns the form, which stands for the thread.
  const send = async (composer: PostComposer) => {
    const sends = watchSends(composer);
    await composer.sending.send();
    sends[0]?.errorCallback(new TypeError("Failed to fetch"));
    sends[0]?.settledCallback();
    return sends[0]?.form;
  };
  const first = device.open();
  await type("One");
  const form = await send(first);
  await first.saving.saveDraft();
  first.remove();
  const second = device.open();
  await type("Two");
  await second.saving.saveDraft();
  // The second composer wrote a thread of its own, so its form must be another object.
  expect(await send(second)).not.toBe(form);
  await second.restoring.restoreFromDraft(server.drafts.at(-1)!);
  const sends = watchSends(second);
  await second.sending.send();
  // Compared by identity: the form has to be the very object from the first composer, found again
  // through the id of the draft.
  expect([texts(), sends[0]?.form === form]).toEqual([["One"], true]);
});

test.each([
  ["posted", () => []],
  ["changed", ([view]: typeof server.drafts) => [{ ...view!, draft: { posts: [{ text: "Elsewhere" }] } }]],
])(
  "a draft that was %s on another device meanwhile is posted only after a question",
  async (_how, change) => {
    const composer = createDevice("phone").open();
    const sends = watchSends(composer);
    await type("One");
    await composer.saving.saveDraft();
    server.drafts = change(server.drafts);
    // A copy, because the server's list could be changed in place and would then be compared with
    // itself.
    const left = structuredClone(server.drafts);
    for (const [answer, count] of [
      ["Cancel", 0],
      ["Post", 1],
    ] as const) {
      const sending = composer.sending.send();
      await vi.waitFor(() => expect(dialogTitle()).toBe("Post it all the same?"));
      // The composer has buttons with the same names, and the dialog's come after them in the
      // page.
      await userEvent.click(page.getByRole("button", { name: answer, exact: true }).last());
      await sending;
      expect(sends).toHaveLength(count);
      // An edit after the cancelled question: the second round has to ask again all the same and
      // then send the text "One!".
      if (answer === "Cancel") await type("!");
    }
    expect(texts()).toEqual(["One!"]);
    // Makes the publishing succeed without a server, so that what follows it, closing and clearing
    // up, can be observed.
    Object.assign(composer.dataLayer.mutations, { createThread: async () => ({ uris: [], posts: null }) });
    await publishThread(composer.dataLayer, sends[0]!);
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
    // What another device left there is not this composer's to delete, not even after posting.
    expect(server.drafts).toEqual(left);
  },
);

// The server carries out the write and the answer is lost. The composer then has no confirmation,
// yet must find the draft after posting and delete it.
test.each(["createDraft", "updateDraft"] as const)(
  "a draft whose saving got no answer goes with the post, too: %s",
  async (name) => {
    const write = async (...written: [never, never]) => {
      await server.operations[name](...written);
      throw createOutage();
    };
    const composer = createDevice("phone").open({ [name]: write });
    const sends = watchSends(composer);
    await type("One");
    await composer.saving.saveDraft();
    composer.focusActivePost();
    // Here the first save is an ordinary creation, so a second one is needed for the update to run
    // and lose its answer.
    if (name === "updateDraft") {
      await type(" two");
      await composer.saving.saveDraft();
    }
    expect(server.drafts.map(({ draft }) => draft.posts[0]?.text)).toEqual(texts());
    await composer.sending.send();
    Object.assign(composer.dataLayer.mutations, { createThread: async () => ({ uris: [], posts: null }) });
    await publishThread(composer.dataLayer, sends[0]!);
    await vi.waitFor(() => expect(server.drafts).toEqual([]));
  },
);

// The send is cancelled, the thread is saved as a draft, and only then does the post go through.
// The draft is deleted only if it says exactly what was posted, here "One".
test.each([
  ["goes when it says what was sent", "", "One", []],
  ["stays with what was added since", " two", "One two", ["One two"]],
  ["stays with what was added elsewhere", "", "One, elsewhere", ["One, elsewhere"]],
])("once a cancelled send has come through after all, its draft %s", async (_case, added, stored, left) => {
  const composer = createDevice("phone").open();
  Object.assign(composer.dataLayer.mutations, { createThread: async () => ({ uris: [], posts: null }) });
  const sends = watchSends(composer);
  await type("One");
  await composer.sending.send();
  composer.sending._cancelSend();
  composer.focusActivePost();
  if (added) await type(added);
  await composer.saving.saveDraft();
  // Stands for an edit on another device in the last case; in the first two it writes the text
  // that is already there.
  server.drafts[0]!.draft.posts[0]!.text = stored;
  await publishThread(composer.dataLayer, sends[0]!);
  // Gives a pending deletion time to run. Where the draft stays there is no change to wait for.
  await new Promise((resolve) => setTimeout(resolve));
  expect(server.drafts.map(({ draft }) => draft.posts[0]?.text)).toEqual(left);
  // Else the next save would make a second one.
  expect(composer.composition.draft?.id).toBe("draft-1");
});

describe("nothing closes over", () => {
  test("an image that the device can't store", async () => {
    const device = createDevice("phone");
    const composer = device.open();
    await addImages(composer, "a.png");
    // Set after the image was added, so it is the storing during the save that fails.
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
      throw new DOMException("Full", "QuotaExceededError");
    });
    await userEvent.click(button("Cancel"));
    await userEvent.click(button("Save draft"));
    await vi.waitFor(() =>
      expect(toasts()).toEqual([expect.stringMatching(/^Failed to save draft\. .*on this device/)]),
    );
    // The words did reach the server, hence one draft. The composer stays open and dirty because
    // the picture exists nowhere else.
    expect([isOpen(composer), composer.composition.isDirty, server.drafts.length]).toEqual([true, true, 1]);
  });

  test("a save that a busy server refuses, which says when to try again", async () => {
    const composer = createDevice("phone").open({ createDraft: () => Promise.reject(createRefusal(429)) });
    await type("One");
    expect(await composer.saving.saveDraft()).toBe(false);
    expect(toasts()).toEqual([expect.stringMatching(/^Failed to save draft\. .*Try again in a few minutes/)]);
  });

  test("a save that still runs and then fails", async () => {
    const update = hold<void>();
    const composer = createDevice("phone").open({ updateDraft: () => update.promise });
    await type("One");
    await composer.saving.saveDraft();
    await type(" two");
    void composer.saving.saveDraft();
    // Asked to close during the save, the composer waits for the outcome. Only after the failure
    // does it ask what to do with the changes.
    const answer = composer.confirmClose();
    update.fail(new TypeError("Failed to fetch"));
    await vi.waitFor(() => expect(dialogTitle()).toBe("Save changes?"));
    await userEvent.click(button("Keep editing"));
    expect(await answer).toBe(false);
    expect(texts()).toEqual(["One two"]);
  });

  test("a new draft's first save, and no second draft is made of it", async () => {
    const created = hold<{ id: string }>();
    const createDraft = vi.fn(() => created.promise);
    const composer = createDevice("phone").open({ createDraft });
    await type("One");
    void composer.saving.saveDraft();
    // Both clicks come while the first save is still running. They must wait for it rather than
    // start another, so createDraft is called once.
    await userEvent.click(button("Cancel"));
    await userEvent.click(button("Cancel"));
    expect(isOpen(composer)).toBe(true);
    created.release({ id: "1" });
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
    expect(createDraft).toHaveBeenCalledOnce();
  });

  test("a server that never answers, unless the user wants to leave all the same", async () => {
    const composer = createDevice("phone").open({ createDraft: () => new Promise(() => {}) });
    await type("One");
    await userEvent.click(button("Cancel"));
    await userEvent.click(button("Save draft"));
    await expect.element(button("Saving...")).toBeVisible();
    await userEvent.click(button("Cancel"));
    // Right after the save began, cancelling shows no question yet.
    expect(dialogTitle()).toBeNull();
    // Moves the clock 5000 ms ahead instead of waiting, after which cancelling offers to discard
    // although the save still hasn't ended.
    vi.spyOn(performance, "now").mockReturnValue(performance.now() + 5000);
    await userEvent.click(button("Cancel"));
    await userEvent.click(button("Discard"));
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
  });

  test("what is written while the draft is being saved", async () => {
    const created = hold<{ id: string }>();
    const composer = createDevice("phone").open({ createDraft: () => created.promise });
    await type("One");
    const answer = composer.confirmClose();
    await userEvent.click(button("Save draft"));
    await expect.element(button("Saving...")).toBeDisabled();
    composer.focusActivePost();
    // Typed after the snapshot was taken, so the save succeeds without these words. Closing is
    // then refused, because the draft holds only "One".
    await type(" two");
    created.release({ id: "1" });
    expect([await answer, texts()]).toEqual([false, ["One two"]]);
  });

  test("a text that is too long for a draft, without asking to discard it", async () => {
    const composer = createDevice("phone").open();
    // One character more than the 1000 that a draft may have.
    composer.applyComposerInit({ text: "a".repeat(1001), cursor: null });
    expect(await composer.saving.saveDraft()).toBe(false);
    await userEvent.click(button("Cancel"));
    await vi.waitFor(() => expect(dialogTitle()).toBe("Discard post?"));
    await userEvent.click(page.getByRole("button", { name: "Cancel" }).last());
    await vi.waitFor(() => expect(dialogTitle()).toBeNull());
    expect(isOpen(composer)).toBe(true);
  });
});

test("the list gives a draft back, and forgets one that is deleted while the composer holds it", async () => {
  const device = createDevice("phone");
  const composer = device.open();
  await type("One");
  // A double click asks for the list twice, and choosing the draft must still leave no list open.
  await userEvent.dblClick(button("Drafts"));
  await userEvent.click(button("Save draft"));
  await userEvent.click(page.getByRole("button", { name: /One/ }));
  await vi.waitFor(() => expect(document.querySelector("drafts-dialog")).toBeNull());
  await type("!");
  expect(texts()).toEqual(["One!"]);
  await composer.saving.saveDraft();
  await userEvent.click(button("Drafts"));
  await userEvent.click(button("Delete draft"));
  await userEvent.click(button("Delete"));
  await expect.element(page.getByText("No drafts yet")).toBeVisible();
  await userEvent.click(button("Back"));
  await userEvent.click(button("Cancel"));
  // Everything was saved before the deletion. The question appears because the composer has let go
  // of the deleted draft, and it offers a new draft rather than saved changes.
  await vi.waitFor(() => expect(dialogTitle()).toBe("Save draft?"));
});
