import "../styles/base.css";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initClient } from "../core/api/clients.ts";
import { stubServer } from "../core/api/testServer.ts";
import { ModalSheet } from "../core/kit/sheets/ModalSheet.tsx";
import { clearPage, draw, find } from "../core/kit/testPage.tsx";
import type { ComposeDraft } from "../core/state/sheetRequests.ts";
import { createStatus } from "../core/state/testStatuses.ts";
import { getDraftLockName, getEditKey, getHeldDraftLocks } from "../core/state/unsentDrafts.ts";
import { db } from "../core/storage/databases.ts";
import { getPreferences, setPreferences } from "../core/storage/preferences.ts";
import { createAccount } from "../core/storage/testStorage.ts";
import { unsentTexts } from "../core/storage/unsentTexts.ts";
import { Compose } from "./Compose.tsx";
import { DraftKeeper, getDraftKey, readKeptEdit } from "./drafts/DraftKeeper.ts";
import { isDraftRecord, reopenDraft } from "./drafts/reopenDraft.ts";
import { ComposeForm } from "./form/ComposeForm.ts";
import { type OpenComposer, useComposerLife } from "./useComposerLife.ts";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("an edit begins from the post as its server has it, without the picture that was taken out elsewhere", async () => {
  const picture = { id: "m", type: "image", description: "My street" };
  const editStatus = createStatus("1", { mediaAttachments: [picture] } as object);
  stubServer(({ url }) =>
    url.pathname.endsWith("/source")
      ? { id: "1", text: "Low tide", spoiler_text: "" }
      : { id: "1", content: "<p>Low tide</p>", media_attachments: [] },
  );
  let form: ComposeForm | undefined;
  const Composer = () => {
    form = useComposerLife({ editStatus }, false).form;
    return null;
  };
  draw(<Composer />);
  await expect.poll(() => form?.state.status).toBe("Low tide");
  expect(form?.state.mediaAttachments).toEqual([]);
});

it.each([
  ["begins", "", "private"],
  ["that somebody is writing stays", "Low tide", "public"],
])("a new post %s as open as another device has decided", async (_, text, visibility) => {
  setPreferences({ "posting:default:visibility": "public" });
  onTestFinished(() => setPreferences({}));
  const preferences = Promise.withResolvers<object>();
  stubServer(({ url }) => (url.pathname.endsWith("/preferences") ? preferences.promise : {}));
  let form: ComposeForm | undefined;
  const Composer = () => {
    form = useComposerLife({}, false).form;
    return null;
  };
  draw(<Composer />);
  form?.change({ status: text });
  preferences.resolve({ "posting:default:visibility": "private" });
  await expect.poll(() => getPreferences()["posting:default:visibility"]).toBe("private");
  await expect.poll(() => form?.state.visibility).toBe(visibility);
  // A composer that is taken away with a text in it offers the drafts.
  form?.change({ status: "" });
});

it("an edit that a page has ended with goes on where it was, until it is given up", async () => {
  const editStatus = createStatus("1");
  stubServer(() => ({ id: "1", text: "Low tide", spoiler_text: "" }));
  let composer: OpenComposer | undefined;
  const Composer = () => {
    composer = useComposerLife({ editStatus }, false);
    return null;
  };
  const open = async (text: string) => {
    draw(<Composer />);
    await expect.poll(() => composer?.form.state.status).toBe(text);
  };
  await open("Low tide");
  composer?.form.change({ status: "High tide" });
  clearPage();
  await open("High tide");
  // Taken back by hand: the next time begins with the post.
  composer?.form.change({ status: "Low tide" });
  clearPage();
  await open("Low tide");
  composer?.form.change({ status: "High tide" });
  clearPage();
  await open("High tide");
  await composer?.keeper.remove();
  clearPage();
  await open("Low tide");
});

it("whoever comes back to an edit whose post was rewritten elsewhere reads why both texts are there", async () => {
  const tell = vi.fn();
  vi.stubGlobal("alert", tell);
  const editStatus = createStatus("1");
  let text = "Low tide";
  stubServer(() => ({ id: "1", text, spoiler_text: "" }));
  let composer: OpenComposer | undefined;
  const Composer = () => {
    composer = useComposerLife({ editStatus }, false);
    return null;
  };
  draw(<Composer />);
  await expect.poll(() => composer?.form.state.status).toBe("Low tide");
  composer?.form.change({ status: "High tide" });
  clearPage();
  text = "Ebb";
  draw(<Composer />);
  await expect.poll(() => composer?.form.state.status).toBe("Ebb\n\nHigh tide");
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("changed elsewhere"));
  await composer?.keeper.remove();
});

it("an edit outlives a page that ends while the edit is being sent, and one that ends before it has come up again", async () => {
  const editStatus = createStatus("1");
  let isSilent = false;
  stubServer(({ url }) => {
    if (isSilent) return new Promise(() => {});
    return url.pathname.endsWith("/source") ? { id: "1", text: "Low tide", spoiler_text: "" } : { id: "1" };
  });
  let composer: OpenComposer | undefined;
  const Composer = ({ draftStatus }: { draftStatus?: ComposeDraft }) => {
    composer = useComposerLife({ editStatus, draftStatus }, false);
    return null;
  };
  draw(<Composer />);
  await expect.poll(() => composer?.form.state.status).toBe("Low tide");
  composer?.form.change({ status: "High tide", loadState: "loading" });
  clearPage();
  expect(readKeptEdit("1")?.status).toBe("High tide");

  isSilent = true;
  draw(<Composer draftStatus={{ status: "Higher still" }} />);
  await expect.poll(() => readKeptEdit("1")?.status).toBe("Higher still");
});

it("a picture added to an edit outlives the page, and is gone when the edit is given up", async () => {
  const editStatus = createStatus("1");
  stubServer(() => ({ id: "1", text: "Low tide", spoiler_text: "" }));
  const tell = vi.fn();
  vi.stubGlobal("alert", tell);
  const composers: OpenComposer[] = [];
  const Composer = () => {
    composers.push(useComposerLife({ editStatus }, false));
    return null;
  };
  const open = async () => {
    clearPage();
    draw(<Composer />);
    const composer = composers.at(-1);
    await expect.poll(() => composer?.form.state.loadState).toBe("default");
    return composer?.form.state.mediaAttachments;
  };
  await open();
  const picture = { uid: "sea", type: "image/png", id: null, description: "The sea" };
  const fileData = new ArrayBuffer(3);
  composers.at(-1)?.form.change({ mediaAttachments: [{ ...picture, fileData }] });
  await expect.poll(() => db.draftFiles.keys()).toHaveLength(1);
  // Another post goes out meanwhile, which deletes what belongs to nobody.
  await new DraftKeeper(new ComposeForm({})).remove();
  expect(await open()).toMatchObject([{ ...picture, fileData }]);
  expect(tell).not.toHaveBeenCalled();

  clearPage();
  await db.draftFiles.clear();
  expect(await open()).toEqual([]);
  expect(tell).toHaveBeenCalledWith("Attachment #1 failed");

  composers.at(-1)?.form.change({ mediaAttachments: [{ ...picture, fileData }] });
  await expect.poll(() => db.draftFiles.keys()).toHaveLength(1);
  await composers.at(-1)?.keeper.remove();
  expect(await db.draftFiles.keys()).toEqual([]);
  expect(await open()).toEqual([]);
});

it("the text of a draft is kept whatever becomes of its film, which is written once", async () => {
  const form = new ComposeForm({});
  const keeper = new DraftKeeper(form);
  const write = async (status: string) => {
    form.change({ status });
    await keeper.write();
    const record = await db.drafts.get(getDraftKey(form.uid));
    return isDraftRecord(record) ? await reopenDraft(record) : null;
  };
  const film = { type: "video/mp4", id: null, description: null };
  const [kept, lost] = ["kept", "lost"].map((uid) => ({ ...film, uid, fileData: new ArrayBuffer(8) }));
  form.change({ mediaAttachments: [kept, lost].filter((each) => each !== undefined) });
  const tell = vi.fn();
  vi.stubGlobal("alert", tell);
  vi.spyOn(console, "error").mockReturnValue(undefined);
  const { set } = db.draftFiles;
  const setFile = vi.spyOn(db.draftFiles, "set").mockImplementation(async (key, value) => {
    if (key.endsWith("lost")) throw new DOMException("No room", "QuotaExceededError");
    await set(key, value);
  });
  await write("Low");
  expect(await write("Low tide")).toMatchObject({
    draftStatus: { status: "Low tide", mediaAttachments: [kept] },
  });
  expect(setFile).toHaveBeenCalledTimes(2);
  expect(tell).toHaveBeenCalledWith("Attachment #2 failed");
  await keeper.remove();
  expect(await db.draftFiles.keys()).toEqual([]);
});

it.each([
  [404, { draftStatus: { status: "As he says" } }],
  [502, null],
])(
  "a draft whose quoted post brings a %i keeps the quote for a better moment, unless that is gone",
  async (status, opened) => {
    stubServer(() => Response.json({}, { status }));
    const tell = vi.fn();
    vi.stubGlobal("alert", tell);
    const draftStatus = { status: "As he says" };
    const request = await reopenDraft({
      key: "1",
      replyTo: null,
      quote: { id: "5" },
      draftStatus,
      state: "unsaved",
      updatedAt: 1,
    });
    if (opened) expect(request).toMatchObject(opened);
    else expect(request).toBeNull();
    expect(tell).toHaveBeenCalledWith("Error fetching quoted status!");
  },
);

it("the text is seen although the keyboard of a phone on its side leaves little room", async () => {
  await page.viewport(800, 140);
  onTestFinished(() => page.viewport(1280, 800));
  stubServer(() => ({}));
  draw(
    <ModalSheet>
      <Compose draftStatus={{ status: "Low tide" }} onClose={() => {}} />
    </ModalSheet>,
  );
  find("textarea").focus();
  const getShownHeight = () => {
    const { top, bottom } = find(".composer-body").getBoundingClientRect();
    const sheet = find(".composer").getBoundingClientRect();
    return Math.min(bottom, sheet.bottom) - Math.max(top, sheet.top);
  };
  await expect.poll(getShownHeight).toBeGreaterThan(40);
});

it("a window whose post was discarded, and is out all the same, says so before it closes", async () => {
  const tell = vi.fn();
  const close = vi.fn();
  vi.stubGlobal("__nativeAlert", tell);
  vi.stubGlobal("alert", () => {});
  vi.stubGlobal("confirm", () => true);
  let isHeard = false;
  const post = { id: "9", content: "", visibility: "public", media_attachments: [], account: { id: "1" } };
  stubServer(({ method, url }) => {
    if (method === "POST" && !isHeard) throw new TypeError("Failed to fetch");
    if (url.pathname.endsWith("/source")) return { text: "Low tide" };
    return url.pathname.endsWith("/statuses") ? [{ ...post, created_at: new Date().toISOString() }] : {};
  });
  draw(<Compose draftStatus={{ status: "Low tide" }} standalone onClose={close} />);
  await userEvent.click(find("button[type=submit]"));
  await expect.poll(() => find("button[type=submit]").matches(":enabled")).toBe(true);
  isHeard = true;
  await userEvent.click(find(".composer-head button:last-child"));
  await expect.poll(() => close.mock.calls).toMatchObject([[{ newStatus: { id: "9" } }]]);
  expect(tell).toHaveBeenCalledWith("Post published. Check it out.");
});

it("an open draft stays this tab's own when Safari has taken its lock while the page was left", async () => {
  const takenAway = new DOMException("The request was aborted", "AbortError");
  vi.spyOn(navigator.locks, "request").mockRejectedValueOnce(takenAway);
  const form = new ComposeForm({});
  const keeper = new DraftKeeper(form);
  await expect.poll(getHeldDraftLocks).toContain(getDraftLockName(getDraftKey(form.uid)));
  await keeper.remove();
  await expect.poll(getHeldDraftLocks).toEqual([]);
});

it("what is written on a page that the browser keeps for Back is free for the next page until then", async () => {
  const form = new ComposeForm({});
  const keeper = new DraftKeeper(form);
  const lock = getDraftLockName(getDraftKey(form.uid));
  await expect.poll(getHeldDraftLocks).toContain(lock);
  dispatchEvent(new Event("pagehide"));
  await expect.poll(getHeldDraftLocks).toEqual([]);
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.poll(getHeldDraftLocks).toContain(lock);
  await keeper.remove();
  await expect.poll(getHeldDraftLocks).toEqual([]);
});

it("a file is kept as soon as it is attached, for a page that ends a moment later", async () => {
  const timers = vi.spyOn(window, "setInterval").mockReturnValue(0 as never);
  let form: ComposeForm | undefined;
  const Composer = () => {
    form = useComposerLife({}, false).form;
    return null;
  };
  draw(<Composer />);
  await expect.poll(() => form).toBeDefined();
  await expect.poll(() => timers.mock.calls.length).toBe(1);
  const fileData = new ArrayBuffer(3);
  form?.change({ mediaAttachments: [{ uid: "sea", fileData, type: "image/png", id: null }] as never });
  const key = `${getDraftKey(form?.uid ?? "")} sea`;
  await expect.poll(() => db.draftFiles.get(key)).toEqual(fileData);
});

it.each([
  ["a post", {}],
  ["an edit", { editStatus: createStatus("1") }],
])(
  "%s that was sent while its page was left doesn't come back with the page as unsent",
  async (_, request) => {
    const close = vi.fn();
    vi.spyOn(window, "confirm").mockReturnValue(true);
    stubServer(() => ({ id: "1", text: "", spoiler_text: "" }));
    draw(<Compose {...request} onClose={close} />);
    await expect.poll(() => find("#compose-form").matches("[inert]")).toBe(false);
    await userEvent.fill(find("textarea"), "Low tide");
    const leave = () => dispatchEvent(new Event("pagehide"));
    const comeBack = () => dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
    const readKept = async () => {
      const drafts = await db.drafts.getMany(await db.drafts.keys());
      return [readKeptEdit("1"), ...drafts].filter((kept) => JSON.stringify(kept ?? "").includes("Low tide"));
    };
    leave();
    comeBack();
    await expect.poll(readKept).toHaveLength(1);
    expect(close).not.toHaveBeenCalled();

    leave();
    await db.drafts.clear();
    // At the last moment: until then the composer may keep its text once more.
    sessionStorage.clear();
    comeBack();
    await expect.poll(() => close.mock.calls.length).toBe(1);
    clearPage();
    expect(await readKept()).toEqual([]);
  },
);

it.each([
  ["an edit that the device has no room for", { editStatus: createStatus("1") }],
  ["a post whose copy was cut off", {}],
])("%s stays open after Back", async (_, request) => {
  const close = vi.fn();
  stubServer(() => ({ id: "1", text: "", spoiler_text: "" }));
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  const { set } = db.drafts;
  let goOn = () => {};
  const back = new Promise<void>((resolve) => (goOn = resolve));
  const write = vi.spyOn(db.drafts, "set").mockImplementation(async (...copy) => {
    await back;
    await set(...copy);
  });
  draw(<Compose {...request} onClose={close} />);
  await expect.poll(() => find("#compose-form").matches("[inert]")).toBe(false);
  await userEvent.fill(find("textarea"), "Low tide");
  dispatchEvent(new Event("pagehide"));
  if (!("editStatus" in request)) await expect.poll(() => write.mock.calls.length).toBeGreaterThan(0);
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await new Promise((resolve) => setTimeout(resolve, 300));
  goOn();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(close).not.toHaveBeenCalled();
  expect(find("textarea")).toHaveProperty("value", "Low tide");
});

it.each([
  ["a post", {}],
  ["an edit", { editStatus: createStatus("1") }],
])(
  "%s that another page has gone on with while this one was left shows the newer text",
  async (_, request) => {
    stubServer(() => ({ id: "1", text: "", spoiler_text: "" }));
    const close = vi.fn();
    await db.drafts.clear();
    draw(<Compose {...request} onClose={close} />);
    await expect.poll(() => find("#compose-form").matches("[inert]")).toBe(false);
    await userEvent.fill(find("textarea"), "Low tide");
    dispatchEvent(new Event("pagehide"));

    const edit = readKeptEdit("1");
    const [draft] = (await db.drafts.getMany(await db.drafts.keys())).filter(isDraftRecord);
    const newer = { status: "Low tide, high wind" };
    if (edit) unsentTexts.setJSON(getEditKey("1"), { ...edit, ...newer });
    if (draft) await db.drafts.set(draft.key, { ...draft, draftStatus: { ...draft.draftStatus, ...newer } });
    expect(edit ?? draft).toBeTruthy();
    dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));

    await expect.poll(() => document.querySelector("textarea")?.value).toBe(newer.status);
    expect(close).not.toHaveBeenCalled();
    // The older composer has not written over it.
    if (draft) expect(await db.drafts.get(draft.key)).toMatchObject({ draftStatus: newer });
    else expect(readKeptEdit("1")).toMatchObject(newer);
  },
);

it("after Back a draft that somebody is writing in another tab by now is left to that tab", async () => {
  const draftStatus = { uid: "tide", status: "Low tide" };
  const key = getDraftKey(draftStatus.uid);
  stubServer(() => ({}));
  const close = vi.fn();
  const held = Promise.withResolvers<void>();
  onTestFinished(() => held.resolve());
  void navigator.locks.request(getDraftLockName(key), () => held.promise);
  draw(<Compose draftStatus={draftStatus} onClose={close} />);
  await expect.poll(() => db.drafts.get(key)).toBeTruthy();
  dispatchEvent(new Event("pagehide"));
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.poll(() => close.mock.calls.length).toBe(1);
  clearPage();
  expect(await db.drafts.get(key)).toMatchObject({ draftStatus });
});
