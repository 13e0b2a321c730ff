import { Editor } from "@tiptap/core";
import { noteEncode, npubEncode } from "nostr-tools/nip19";
import { type ReactNode, useState } from "react";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { configure } from "vitest-browser-react/pure";
import { CurrentRelaysProvider } from "../../providers/CurrentRelaysProvider.tsx";
import { FavoriteRelaysContext } from "../../providers/contexts/FavoriteRelaysContext.ts";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import type { Account, AccountPointer } from "../../services/settings/account.ts";
import {
  clientService,
  emojiService,
  indexedDbService,
  mediaUploadService,
} from "../../services/singletons.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { useDraftBox } from "../drafts/DraftBoxContext.ts";
import { DraftBoxProvider } from "../drafts/DraftBoxProvider.tsx";
import { DraftEditorHost } from "../drafts/DraftEditorHost.tsx";
import { DraftsPanel } from "../drafts/DraftsPanel.tsx";
import { postDraftService } from "../drafts/postDraftService.ts";
import { PostEditor, type PostEditorProps } from "./PostEditor.tsx";
import "../../ui/tokens.css";
import "../../ui/base.css";

vi.mock(import("../../services/util/fetchCode.ts"), { spy: true });
vi.mock(import("../../ui/controls/foreignPresses.ts"), { spy: true });
// No code comes by itself before the first notes, and so none before the first test.
await vi.hoisted(async () => (await import("../../services/util/firstNotes.ts")).expectFirstNotes());

const doNothing = async () => true;
const FAVORITES = {
  favoriteRelays: ["wss://harbour.example/"],
  relaySets: [],
  addFavoriteRelays: doNothing,
  deleteFavoriteRelays: doNothing,
  reorderFavoriteRelays: doNothing,
  createRelaySet: doNothing,
  addRelaySets: doNothing,
  deleteRelaySet: doNothing,
  updateRelaySet: doNothing,
  reorderRelaySets: doNothing,
};
const PAGES = { push: () => {}, pop: () => {} };
const ARTICLE = "https://vane.example/article";

const send = vi.spyOn(postDraftService, "send");
let juno = createPerson();
let account: Account = { pubkey: juno.pubkey, signerType: "nsec" };

beforeEach(() => {
  juno = createPerson();
  account = { pubkey: juno.pubkey, signerType: "nsec" };
  send.mockReset().mockResolvedValue();
});

const signer = {
  getPublicKey: async () => juno.pubkey,
  signEvent: async (draft: Parameters<typeof juno.sign>[0]) => juno.sign(draft),
  nip04Encrypt: async () => "",
  nip04Decrypt: async () => "",
  nip44Encrypt: async () => "",
  nip44Decrypt: async () => "",
};

function Owner(props: Partial<PostEditorProps>) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Write
      </button>
      <PostEditor open={isOpen} setOpen={setIsOpen} {...props} />
      <DraftEditorHost />
      <DraftsPanel />
    </>
  );
}

let goOnWith: (draft: WrittenDraft) => void = () => {};
function DraftBoxKey() {
  goOnWith = useDraftBox().startEditingDraft;
  return null;
}

/** A draft in Juno's box, written on a relay's page. */
async function storeDraft(text: string): Promise<WrittenDraft> {
  const draft: WrittenDraft = {
    id: crypto.randomUUID(),
    pubkey: juno.pubkey,
    status: "draft",
    createdAt: 0,
    updatedAt: 0,
    text,
    mentions: [],
    isNsfw: false,
    addClientTag: false,
    isProtectedEvent: false,
    isPoll: false,
    pollCreateData: { isMultipleChoice: false, options: ["", ""], relays: [] },
    isAnonymous: false,
    additionalRelayUrls: ["wss://ferry.example/"],
    postTargetItems: [{ type: "optimalRelays" }, { type: "relay", url: "wss://ferry.example/" }],
    minPow: 0,
    imetaTags: {},
    customEmojis: {},
  };
  await postDraftService.saveDraft(draft);
  return draft;
}

const getText = () => page.getByRole("textbox", { name: "Write something..." });
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

/** A page of Juno's with an editor that a press on "Write" opens. */
async function drawPage(props: Partial<PostEditorProps> = {}, changes: Partial<NostrValue> = {}) {
  const { wrapper: Providers, page: session } = createTestProviders();
  const logIn = (more: Partial<NostrValue> = {}) =>
    session.logIn({
      pubkey: account.pubkey,
      account,
      accounts: [account],
      signer,
      checkLogin: async (action) => action?.(),
      getSignerForAccount: async () => signer,
      ...changes,
      ...more,
    });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <FavoriteRelaysContext value={FAVORITES}>
            <CurrentRelaysProvider>
              <SecondaryPageContext value={PAGES}>
                <DraftBoxProvider>
                  <DraftBoxKey />
                  {children}
                </DraftBoxProvider>
              </SecondaryPageContext>
            </CurrentRelaysProvider>
          </FavoriteRelaysContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  await render(<Owner {...props} />, { wrapper });
  logIn();
  return { logIn };
}

async function openEditor(...options: Parameters<typeof drawPage>) {
  const drawn = await drawPage(...options);
  await press("Write");
  await expect.element(getText()).toBeVisible();
  return drawn;
}

const listDrafts = () =>
  postDraftService.list(juno.pubkey).map((entry) => entry.status === "draft" && entry.text);

/** All that lies in Juno's box, also what was kept without being asked for. */
const findKept = async () =>
  (await indexedDbService.getAllPostDrafts()).filter((entry) => entry.pubkey === juno.pubkey);

async function hidePage() {
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  document.dispatchEvent(new Event("visibilitychange"));
  visibility.mockRestore();
}

/** Types as soon as the editor stands on the page: what comes before is another field's. */
function typeAtFirstChance(text: string): void {
  const observer = new MutationObserver(() => {
    if (!document.querySelector(".post-text")) return;
    observer.disconnect();
    document.execCommand("insertText", false, text);
  });
  observer.observe(document.body, { childList: true, subtree: true });
}

// Stands first, since the code comes only once.
test("what is written before the editor's code has come waits for the next window, and is there once", async () => {
  const arrival = Promise.withResolvers<void>();
  const windowArrival = Promise.withResolvers<void>();
  onTestFinished(() => arrival.resolve());
  vi.mocked(fetchCode).mockImplementation(async (load) => {
    await (load.name === "loadWindow" ? windowArrival : arrival).promise;
    return load();
  });
  await drawPage();
  await press("Write");
  const firstWords = page.getByRole("textbox", { name: "New Note" });
  await firstWords.fill("Soup at");
  // What comes right after the opening doesn't close it.
  await vi.waitFor(async () => {
    await userEvent.keyboard("{Escape}");
    expect(firstWords.query()).toBeNull();
  });
  await press("Write");
  await expect.element(firstWords).toHaveValue("Soup at");
  // The window's own code comes before that of the kit which draws it.
  windowArrival.resolve();
  await new Promise((done) => setTimeout(done, 200));
  await userEvent.keyboard(" eight");
  typeAtFirstChance(", sharp");
  arrival.resolve();
  await expect.element(getText()).toHaveTextContent("Soup at eight, sharp");
  await userEvent.keyboard(" today");
  await expect.element(getText()).toHaveTextContent("Soup at eight, sharp today");
  await press("Cancel");
  await press("Discard");
  await expect.element(getText()).not.toBeInTheDocument();
  await press("Write");
  await expect.element(getText()).toHaveTextContent(/^$/);
  await press("Cancel");
  await expect.element(getText()).not.toBeInTheDocument();
});

test("the editor opens on a device so slow that timers run before it is on the page", async () => {
  const setLater = window.setTimeout;
  vi.stubGlobal("setTimeout", (run: () => void, delayMs = 0) => {
    if (delayMs !== 1) return setLater(run, delayMs);
    run();
    return 0;
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  await openEditor();
  await getText().fill("Soup at eight");
  await expect.element(getText()).toHaveTextContent("Soup at eight");
});

test("a text that is there from the start can be posted as it is", async () => {
  await openEditor({ defaultContent: "\nLook at this" });
  await press("Post");
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe("Look at this");
});

test("a press that may be meant for another site's window posts no half text", async () => {
  await openEditor({ defaultContent: "I think that you" });
  vi.mocked(mayBeForeign).mockReturnValueOnce(true);
  await press("Post");
  await getText().fill("I think that you are right");
  await press("Post");
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe("I think that you are right");
});

test("a post doesn't go out with a line that says that its picture is missing", async () => {
  const showError = vi.spyOn(toast, "error");
  await openEditor({ defaultContent: 'Look at this\n[Error uploading "image.png"]' });
  await press("Post");
  await expect.poll(() => showError.mock.lastCall?.[0]).toBe('Failed to post: [Error uploading "image.png"]');
  await getText().fill("Look at this");
  await press("Post");
  await expect
    .poll(() => send.mock.calls.map(([{ draftEvent }]) => draftEvent.content))
    .toEqual(["Look at this"]);
});

test("who is logged in with a public key alone reads why the post can't go out", async () => {
  await openEditor({}, { account: { ...account, signerType: "npub" } });
  await getText().fill("Soup at eight");
  await expect.element(page.getByRole("button", { name: "Post", exact: true })).toBeDisabled();
  await expect
    .element(page.getByText("With a public key alone you can read, but not post"))
    .toBeInTheDocument();
});

test("however often somebody presses, one post is handed over", async () => {
  const { promise, resolve } = Promise.withResolvers<typeof signer>();
  await openEditor({}, { getSignerForAccount: () => promise });
  await getText().fill("Soup at eight");
  await userEvent.keyboard("{Control>}{Enter}{Enter}{/Control}");
  await expect
    .element(page.getByRole("button", { name: "Post", exact: true }))
    .toHaveAttribute("aria-disabled", "true");
  resolve(signer);
  await expect.element(getText()).not.toBeInTheDocument();
  expect(send).toHaveBeenCalledOnce();
  expect(send.mock.calls[0]?.[0]).toMatchObject({
    pubkey: juno.pubkey,
    ownerPubkey: juno.pubkey,
    draftEvent: { kind: 1, content: "Soup at eight" },
  });
});

test.each(["Cancel", "Escape", "another account"])(
  "%s before the signer is there: nothing goes out, the draft stays",
  async (end) => {
    const { promise, resolve } = Promise.withResolvers<typeof signer>();
    let isSameUser = true;
    await openEditor({}, { getSignerForAccount: () => promise, followAccount: () => () => isSameUser });
    await getText().fill("Soup at eight");
    await press("Post");
    await expect.poll(listDrafts).toEqual(["Soup at eight"]);
    if (end === "Cancel") await press("Cancel");
    else if (end === "another account") isSameUser = false;
    // What comes right after the opening doesn't close it.
    else
      await vi.waitFor(async () => {
        await userEvent.keyboard("{Escape}");
        expect(getText().query()).toBeNull();
      });
    resolve(signer);
    await new Promise((done) => setTimeout(done, 100));
    expect(send).not.toHaveBeenCalled();
    expect(listDrafts()).toEqual(["Soup at eight"]);
  },
);

test("an anonymous answer is signed by nobody known and lies in its writer's box", async () => {
  const getSignerForAccount = vi.fn(async () => signer);
  const { logIn } = await openEditor({ parentStuff: ARTICLE }, { getSignerForAccount });
  await getText().fill("I was there");
  await page.getByTitle("Post as").click();
  await page.getByRole("menuitemcheckbox", { name: /Anonymous/ }).click();
  // Signed out elsewhere, and back with another kind of signer.
  logIn({ account: { ...account, signerType: "nip-07" } });
  await press("Reply");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  const [request] = send.mock.calls[0] ?? [];
  expect(getSignerForAccount).toHaveBeenCalledWith(expect.objectContaining({ pubkey: request?.pubkey }));
  expect(request).toMatchObject({
    ownerPubkey: juno.pubkey,
    publishOptions: { skipAuthorRelayLookup: true },
    draftEvent: { kind: 1111 },
  });
  expect(request?.pubkey).not.toBe(juno.pubkey);
  expect(JSON.stringify(postDraftService.get(request?.id ?? ""))).not.toContain("nsec");
});

test("an anonymous answer names its writer like everybody else, and no set of the writer's", async () => {
  const [teo, kiri] = [createPerson(), createPerson()];
  const parentStuff = teo.sign({
    kind: 1,
    created_at: 1_700_000_000,
    content: "Who was there?",
    tags: [kiri, juno].map(({ pubkey }) => ["p", pubkey]),
  });
  const wave = { shortcode: "wave", url: "https://vane.example/w.png" };
  emojiService.registerExternalEmoji({ ...wave, setAddress: `30030:${juno.pubkey}:mine` });
  await openEditor({ parentStuff });
  await getText().fill(`Me :${emojiService.getEmojiId(wave)}:`);
  await page.getByTitle("Post as").click();
  await page.getByRole("menuitemcheckbox", { name: /Anonymous/ }).click();
  await press("Reply");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  const tags = send.mock.calls[0]?.[0].draftEvent.tags ?? [];
  expect(tags.filter(([name]) => name === "p")).toEqual([kiri, juno, teo].map(({ pubkey }) => ["p", pubkey]));
  expect(tags).toContainEqual(["emoji", wave.shortcode, wave.url]);
});

/** Each uploaded file gets an address that names its uploader. */
function nameUploaders(): void {
  const fetchFile = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("x"));
  const upload = vi.spyOn(mediaUploadService, "upload").mockImplementation(async (_, options) => {
    const author = await options?.getAuthor?.();
    return { url: `https://m.example/${author?.pubkey}`, tags: [] };
  });
  onTestFinished(() => [fetchFile, upload].forEach((spy) => void spy.mockRestore()));
}

test("a file that was there before the answer became anonymous is uploaded anew by nobody known", async () => {
  const own = `https://${juno.pubkey}.example/a.png`;
  mediaUploadService.registerImetaTag(own, ["imeta", `url ${own}`, "x 00"]);
  nameUploaders();
  await openEditor({ parentStuff: ARTICLE });
  await getText().fill(`Look ${own}`);
  await page.getByTitle("Post as").click();
  await page.getByRole("menuitemcheckbox", { name: /Anonymous/ }).click();
  await press("Reply");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  const [request] = send.mock.calls[0] ?? [];
  expect(request?.draftEvent.content).toBe(`Look https://m.example/${request?.pubkey}`);
  expect(JSON.stringify(request?.draftEvent)).not.toContain(juno.pubkey);
});

test("one's own post keeps one's own files, and uploads anew those of one's other account", async () => {
  const files = [undefined, juno.pubkey, createPerson().pubkey].map((uploader, index) => {
    const url = `https://own.example/${index}.png`;
    mediaUploadService.registerImetaTag(url, ["imeta", `url ${url}`, "x 00"], uploader);
    return url;
  });
  nameUploaders();
  await openEditor();
  await getText().fill(files.join(" "));
  await press("Post");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  const written = [...files.slice(0, 2), `https://m.example/${juno.pubkey}`].join(" ");
  expect(send.mock.calls[0]?.[0].draftEvent.content).toBe(written);
});

test("a draft under another own account knows later, too, that its files were uploaded by that one", async () => {
  const teo: AccountPointer = { pubkey: createPerson().pubkey, signerType: "nsec" };
  const file = "https://m.example/first.png";
  mediaUploadService.registerImetaTag(file, ["imeta", `url ${file}`, "x 00"], teo.pubkey);
  const upload = vi.spyOn(mediaUploadService, "upload").mockRejectedValue(new Error("uploaded again"));
  onTestFinished(() => void upload.mockRestore());
  await openEditor({}, { accounts: [account, teo] });
  await getText().fill(`Look ${file}`);
  await page.getByTitle("Post as").click();
  await page.getByRole("menuitemcheckbox").nth(1).click();
  await hidePage();
  await expect.poll(findKept).toHaveLength(1);
  const [draft] = await findKept();
  // Under an address that this page has not heard of, as after a reload.
  const reread: WrittenDraft = JSON.parse(JSON.stringify(draft).replaceAll("first.png", "later.png"));
  goOnWith({ ...reread, id: crypto.randomUUID() });
  await expect.element(getText()).toHaveTextContent("later.png");
  await press("Post");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  expect(send.mock.calls[0]?.[0]).toMatchObject({ pubkey: teo.pubkey, draftEvent: { content: /later/ } });
  expect(upload).not.toHaveBeenCalled();
});

test("who writes on while files are being uploaded stays in the line, and the files come below it", async () => {
  const arrivals: ((url: string) => void)[] = [];
  const upload = vi
    .spyOn(mediaUploadService, "upload")
    .mockImplementation(() => new Promise((done) => arrivals.push((url) => done({ url, tags: [] }))));
  onTestFinished(() => upload.mockRestore());
  await openEditor();
  const [one, other] = ["a.png", "b.png"].map((name) => new File(["x"], name, { type: "image/png" }));
  if (!one || !other) throw new Error("There are no files");
  const input = document.querySelector('.composer-tools input[type="file"]');
  if (!input) throw new Error("No files can be chosen");
  await userEvent.upload(input, [one, other]);
  await getText().click();
  await userEvent.keyboard("Sunset at th");
  await expect.poll(() => arrivals.length).toBe(1);
  arrivals[0]?.("https://m.example/a");
  await expect.element(getText()).toHaveTextContent("https://m.example/a");
  await userEvent.keyboard("e lake");
  await expect.poll(() => arrivals.length).toBe(2);
  arrivals[1]?.("https://m.example/b");
  await expect.element(getText()).toHaveTextContent("https://m.example/b");
  await userEvent.keyboard("!");
  await press("Post");
  const written = "Sunset at the lake!\nhttps://m.example/a\nhttps://m.example/b";
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe(written);
});

test("whoever is quoted hears of it, also when their note couldn't be had at first", async () => {
  const quoted = createPerson().sign({ kind: 1, created_at: 1_700_000_000, content: "Soup", tags: [] });
  const fetchEvent = vi.spyOn(clientService, "fetchEvent").mockResolvedValue(undefined);
  onTestFinished(() => fetchEvent.mockRestore());
  await openEditor();
  const code = noteEncode(quoted.id);
  await getText().fill(`${code} `);
  await expect.poll(() => fetchEvent.mock.calls.length).toBeGreaterThan(0);
  fetchEvent.mockResolvedValue(quoted);
  await userEvent.keyboard("Yes");
  await expect.element(page.getByRole("button", { name: "Mentions (1/1)" })).toBeVisible();
  await press("Post");
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe(`nostr:${code} Yes`);
});

test("a press on the code of a quoted note leads to the line above it", async () => {
  const quoted = createPerson().sign({ kind: 1, created_at: 1_700_000_000, content: "Ladders", tags: [] });
  const fetchEvent = vi.spyOn(clientService, "fetchEvent").mockResolvedValue(quoted);
  onTestFinished(() => fetchEvent.mockRestore());
  const quote = `nostr:${noteEncode(quoted.id)}`;
  await openEditor({ defaultContent: `\n${quote}` });
  await page.getByText(quote).click();
  await userEvent.keyboard("Look");
  await press("Post");
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe(`Look\n${quote}`);
});

test("where the device keeps nothing more, one can leave a stored draft without saving it", async () => {
  await drawPage();
  goOnWith(await storeDraft("Soup at eight"));
  await expect.element(getText()).toHaveTextContent("Soup at eight");
  const save = vi.spyOn(postDraftService, "saveDraft").mockRejectedValue(new Error("The device is full"));
  onTestFinished(() => save.mockRestore());
  await new Promise((done) => setTimeout(done, 500));
  await userEvent.keyboard("{Escape}");
  await press("Discard");
  await expect.element(getText()).not.toBeInTheDocument();
  expect(listDrafts()).toEqual(["Soup at eight"]);
});

test("a draft that is chosen while another one is open takes its place, and no letter is lost", async () => {
  await drawPage();
  goOnWith(await storeDraft("Soup"));
  await expect.element(getText()).toHaveTextContent("Soup");
  await getText().fill("Soup at eight");
  goOnWith(await storeDraft("Bread"));
  await expect.element(getText()).toHaveTextContent("Bread");
  await expect.poll(listDrafts).toEqual(["Soup at eight", "Bread"]);
  const [first] = postDraftService.list(juno.pubkey, "draft");
  expect(first).toMatchObject({ editorJson: { type: "doc" } });
});

test("Back in the box leads to the editor again when the draft there was emptied", async () => {
  await drawPage();
  goOnWith(await storeDraft("Soup"));
  await expect.element(getText()).toHaveTextContent("Soup");
  await getText().fill("");
  await page.getByRole("button", { name: /^Drafts/ }).click();
  await expect.element(page.getByText("No drafts yet")).toBeVisible();
  await press("Back");
  await getText().fill("Bread");
  await press("Post");
  await expect.poll(() => send.mock.calls[0]?.[0].draftEvent.content).toBe("Bread");
});

test("a relay that only a draft names can be taken out", async () => {
  await drawPage();
  goOnWith(await storeDraft("Soup"));
  await press("Optimal relays and 1 other relays");
  await page.getByRole("menuitemcheckbox", { name: /ferry/ }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("button", { name: "Optimal relays", exact: true })).toBeVisible();
});

test("Back asks before it takes away what was written, and asks again after 'Keep editing'", async () => {
  const search = vi.spyOn(clientService, "searchNpubsFromLocal").mockResolvedValue([npubEncode(juno.pubkey)]);
  onTestFinished(() => search.mockRestore());
  await openEditor();
  await getText().click();
  await userEvent.keyboard("Soup at eight @ju");
  await expect.element(page.getByRole("option")).toBeVisible();
  await new Promise((done) => setTimeout(done, 500));
  for (let time = 0; time < 2; time++) {
    expect(modalManager.pop()).toBe(true);
    // It would lie over the question.
    expect(document.querySelector(".suggestion-popup")).toBeNull();
    await press("Keep editing");
    await expect.element(page.getByText("Save as draft?")).not.toBeInTheDocument();
  }
  await expect.element(getText()).toHaveTextContent("Soup at eight");
});

test("Back asks while a file is on its way, and a draft is saved with it", async () => {
  const { promise, resolve } = Promise.withResolvers<{ url: string; tags: string[][] }>();
  const upload = vi.spyOn(mediaUploadService, "upload").mockReturnValue(promise);
  onTestFinished(() => upload.mockRestore());
  await openEditor();
  const input = document.querySelector('.composer-tools input[type="file"]') ?? expect.fail();
  await userEvent.upload(input, new File(["x"], "a.png", { type: "image/png" }));
  await new Promise((done) => setTimeout(done, 500));
  expect(modalManager.pop()).toBe(true);
  const save = page.getByRole("button", { name: "Save", exact: true });
  await expect.element(save).toBeDisabled();
  resolve({ url: "https://m.example/a", tags: [] });
  await save.click();
  await expect.poll(listDrafts).toEqual(["https://m.example/a"]);
});

test("a text kept while the page was hidden is gone when it was discarded or posted", async () => {
  await openEditor();
  await getText().fill("Half a thought");
  await hidePage();
  await expect.poll(findKept).toHaveLength(1);
  expect(listDrafts()).toEqual([]);
  await press("Cancel");
  await press("Discard");
  await expect.poll(findKept).toHaveLength(0);
});

test.each(["Cancel", "Post"])("%s takes nothing away that was written in another tab", async (end) => {
  await openEditor();
  await getText().fill("Half a thought");
  await hidePage();
  await expect.poll(findKept).toHaveLength(1);
  const [kept] = await findKept();
  if (kept?.status !== "draft") throw new Error("The text was not kept");
  await postDraftService.saveDraft({ ...kept, text: "A whole thought" });
  await press(end);
  if (end === "Cancel") await press("Discard");
  await expect.element(getText()).not.toBeInTheDocument();
  expect(postDraftService.get(kept.id)).toMatchObject({ text: "A whole thought" });
  if (end === "Post") expect(send.mock.calls[0]?.[0].id).not.toBe(kept.id);
});

test("an answer that was put aside goes on where it was, with its relays as they were chosen", async () => {
  await openEditor({ parentStuff: ARTICLE });
  await getText().fill("First");
  await press("Optimal relays");
  await page.getByRole("menuitemcheckbox", { name: /harbour/ }).click();
  await page.getByRole("menuitemcheckbox", { name: "Optimal relays" }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("switch", { name: "Protected" })).toBeChecked();
  await page.getByRole("switch", { name: "Protected" }).click();
  await new Promise((done) => setTimeout(done, 500));
  await userEvent.keyboard("{Escape}");
  await press("Save");
  await expect.element(getText()).not.toBeInTheDocument();
  await press("Write");
  await expect.element(getText()).toHaveTextContent("First");
  await expect.element(page.getByRole("switch", { name: "Protected" })).not.toBeChecked();
  await press("Reply");
  await expect.poll(() => send.mock.calls.length).toBe(1);
  expect(send.mock.calls[0]?.[0].publishOptions).toMatchObject({
    specifiedRelayUrls: [],
    additionalRelayUrls: expect.arrayContaining(["wss://harbour.example/"]),
  });
});

test("a stored document that can't be read any more costs nothing but its looks", async () => {
  await openEditor({ parentStuff: ARTICLE });
  await getText().fill("Kept words");
  await press("Post settings");
  await new Promise((done) => setTimeout(done, 500));
  await userEvent.keyboard("{Escape}");
  await press("Save");
  await expect.poll(listDrafts).toEqual(["Kept words"]);
  const [draft] = postDraftService.list(juno.pubkey, "draft");
  if (draft?.status !== "draft") throw new Error("The answer was not saved");
  const editorJson = { type: "doc", content: [{ type: "hologram" }] };
  await postDraftService.saveDraft({ ...draft, editorJson });
  await press("Write");
  await expect.element(getText()).toHaveTextContent("Kept words");
});

test("a screen reader on a phone meets the window's title once", async () => {
  await page.viewport(390, 844);
  await openEditor();
  expect(page.getByRole("heading", { name: "New Note" }).elements()).toHaveLength(1);
});

test("a name that is being typed in an Arabic line keeps its sign before it", async () => {
  await openEditor();
  await getText().click();
  await userEvent.keyboard("سلام @jon");
  await expect.poll(() => document.querySelector(".typed-trigger")?.textContent).toBe("@jon");
  const name = document.querySelector(".typed-trigger")?.firstChild ?? expect.fail();
  const getLeft = (position: number) => {
    const range = document.createRange();
    range.setStart(name, position);
    range.setEnd(name, position + 1);
    return range.getBoundingClientRect().left;
  };
  expect(getLeft(0)).toBeLessThan(getLeft(1));
});

test("an editor whose drawing React gives up ends once another one is shown", async () => {
  // Each drawing begins twice then, as it does for everybody whom a key interrupts.
  configure({ reactStrictMode: true });
  onTestFinished(() => configure({ reactStrictMode: false }));
  const end = vi.spyOn(Editor.prototype, "destroy");
  onTestFinished(() => end.mockRestore());
  await openEditor();
  await expect.poll(() => end.mock.contexts.length).toBe(1);
  expect(end.mock.contexts[0]).not.toBe(Reflect.get(getText().element(), "editor"));
});
