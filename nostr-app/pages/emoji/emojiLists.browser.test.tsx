/*
 * Runs the emoji lists and editors in a browser, with test accounts and spies on the shared client
 * service. The first tests check what is said while lists or relays are unknown, and that a newer
 * set replaces a shown one. The rest drive the editors through createEditor, which can mount the
 * same page more than once. Several hold a save open or make it fail, to see what becomes of the
 * form.
 */
import type { NostrEvent } from "nostr-tools/core";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmojiPackNote } from "../../notes/kinds/EmojiPackNote.tsx";
import { EmojiPackProvider } from "../../providers/emojiPack/EmojiPackProvider.tsx";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import { clientService, emojiService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { EmojiPackList } from "./EmojiPackList.tsx";
import { NewEmojiSetPage } from "./EmojiSetEditorPage.tsx";
import { MyEmojisSection } from "./MyEmojisSection.tsx";
import { StandaloneEmojiEditorPage } from "./StandaloneEmojiEditorPage.tsx";

test("nobody is told that there are no emoji before that is known", async () => {
  const { wrapper, page: account } = createTestProviders();
  const pages = { push: () => {}, pop: () => {} };
  await render(
    <SecondaryPageContext value={pages}>
      <MyEmojisSection />
      <EmojiPackList />
    </SecondaryPageContext>,
    { wrapper },
  );
  // One claim from each of the two components, so the silent message is expected twice as well.
  const claims = [page.getByText("No custom emojis yet"), page.getByText("no emoji packs found")];
  const pubkey = "a".repeat(64);
  account.logIn({ pubkey });
  for (const claim of claims) await expect.element(claim).not.toBeInTheDocument();
  // Silence must give the same message whether or not the lists count as known, since neither
  // component may then claim that there is nothing.
  for (const areListsKnown of [false, true]) {
    account.logIn({ pubkey, areListsKnown, areOwnRelaysSilent: true });
    await expect
      .poll(() => page.getByText("Try again later or check your connection").all().length)
      .toBe(claims.length);
  }
  // Now the lists are known and no silence is reported, so both claims are due.
  account.logIn({ pubkey, areListsKnown: true });
  for (const claim of claims) await expect.element(claim).toBeVisible();
});

test("a pack of one's own that no relay could be asked for isn't gone", async () => {
  vi.spyOn(clientService, "fetchEvent").mockResolvedValue(undefined);
  // The fetch finds nothing and counts as unanswered. If it counted as answered, the row would be
  // blank and not show the message.
  const isAnswered = vi.spyOn(clientService, "isAnswered").mockReturnValue(false);
  // The spies sit on a shared singleton. Restoring them here works even when an expectation fails,
  // and keeps them out of later tests.
  onTestFinished(() => void vi.restoreAllMocks());
  const { wrapper, page: account } = createTestProviders();
  await render(<EmojiPackList />, { wrapper });
  const pubkey = "a".repeat(64);
  // An address of the form kind:pubkey:identifier. It belongs to another key than the user's,
  // since a listed set can be anybody's.
  const tags = [["a", `30030:${"b".repeat(64)}:weather`]];
  const userEmojiListEvent = createFakeEvent({ kind: 10030, pubkey, tags });
  account.logIn({ pubkey, areListsKnown: true, userEmojiListEvent });
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
  expect(isAnswered).toHaveBeenCalled();
});

test("a set that was edited shows so at once, wherever it stands", async () => {
  const juno = createPerson();
  // Both versions share kind, author and "d" tag, so they are one replaceable event, and the later
  // created_at wins.
  const createSet = (title: string, created_at: number) =>
    juno.sign({
      kind: 30030,
      content: "",
      tags: [
        ["d", "weather"],
        ["title", title],
      ],
      created_at,
    });
  await render(<EmojiPackNote event={createSet("Weather", 1_700_000_000)} />, createTestProviders());
  await expect.element(page.getByText("Weather")).toBeVisible();
  // The note was drawn with the older event and gets no new props. The new title can only come
  // from the cached version, which is one second younger.
  clientService.addEventToCache(createSet("Storms", 1_700_000_001));
  await emojiService.init(null);
  await expect.element(page.getByText("Storms")).toBeVisible();
});

/**
 * Mounts an editor page within the providers it needs. Because draw is a function, a test can
 * unmount the page and draw it again with the same account and the same pop spy.
 */
function createEditor(EditorPage = NewEmojiSetPage) {
  const { wrapper: Providers, page: account } = createTestProviders();
  const pop = vi.fn();
  const draw = () =>
    render(
      <ScreenSizeProvider>
        <UserPreferencesProvider>
          <Providers>
            <EmojiPackProvider>
              <SecondaryPageContext value={{ push: () => {}, pop }}>
                <EditorPage ref={null} index={0} />
              </SecondaryPageContext>
            </EmojiPackProvider>
          </Providers>
        </UserPreferencesProvider>
      </ScreenSizeProvider>,
    );
  return { draw, account, pop };
}

test("a new set that could not be listed stays to be saved once more, as the same one", async () => {
  // Starts from an empty session storage, so nothing kept by an earlier test can fill the form.
  sessionStorage.clear();
  const juno = createPerson();
  const publish = vi.fn(async (draft: DraftEvent) => juno.sign(draft));
  // Signing works but changing the user's list fails, so the set exists while the save as a whole
  // doesn't succeed.
  const changeOwnEvent = vi.spyOn(clientService, "changeOwnEvent").mockRejectedValue(new Error("Silence"));
  const { draw, account, pop } = createEditor();
  await draw();
  account.logIn({ pubkey: juno.pubkey, publish, checkLogin: async (action) => action?.() });
  await page.getByLabelText("Title").fill("Weather");
  await page.getByLabelText("shortcode").fill("sun");
  await page.getByLabelText("Image URL").fill("https://m.example/sun.png");
  // The second round is the retry. Waiting for the call count keeps it from starting before the
  // first has reached the failing step.
  for (const count of [1, 2]) {
    await page.getByRole("button", { name: "Save" }).click();
    await expect.poll(() => changeOwnEvent.mock.calls.length).toBe(count);
  }
  await expect.element(page.getByRole("button", { name: "Save" })).toBeEnabled();
  expect(pop).not.toHaveBeenCalled();
  // Collects the "d" tag of each published draft. Equal names collapse in the set, so a size of 1
  // means that the retry reused the identifier; a fresh one would give 2.
  const names = publish.mock.calls.map(([{ tags }]) => tags.find(([name]) => name === "d")?.[1]);
  expect(new Set(names).size).toBe(1);
});

test("who leaves while a new set is being saved, and comes back, begins another one", async () => {
  sessionStorage.clear();
  const juno = createPerson();
  // A gate: publish hangs until endSaving is called, which leaves time to close the page and open
  // it again.
  const { promise: saved, resolve: endSaving } = Promise.withResolvers<undefined>();
  const publish = vi.fn(async (draft: DraftEvent) => {
    await saved;
    return juno.sign(draft);
  });
  // Stands in for the real change with no earlier event to start from. Where change gives no
  // draft, save isn't called.
  vi.spyOn(clientService, "changeOwnEvent").mockImplementation(async ({ change, save }) => {
    const draft = await change(null);
    return draft && save({ ...draft, created_at: 1_700_000_000 });
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const { draw, account } = createEditor();
  const first = await draw();
  account.logIn({
    pubkey: juno.pubkey,
    publish,
    updateUserEmojiListEvent: async () => {},
    checkLogin: async (action) => action?.(),
  });
  const title = page.getByLabelText("Title");
  await title.fill("Weather");
  await page.getByLabelText("shortcode").fill("sun");
  await page.getByLabelText("Image URL").fill("https://m.example/sun.png");
  await page.getByRole("button", { name: "Save" }).click();
  await expect.poll(() => publish.mock.calls.length).toBe(1);
  // The order matters: the page goes while publish still hangs, a second one is drawn, and only
  // then may the first save end. The new form must be empty and report nothing unsaved.
  await first.unmount();
  await draw();
  endSaving(undefined);
  await expect.element(title).toHaveValue("");
  await expect.element(page.getByText("Your changes are not saved yet")).not.toBeInTheDocument();
});

test("a name that is corrected while it is being saved takes the place of the wrong one", async () => {
  sessionStorage.clear();
  const juno = createPerson();
  let newest: NostrEvent | null = null;
  vi.spyOn(clientService, "changeOwnEvent").mockImplementation(async ({ change, save }) => {
    const draft = await change(newest);
    return draft && save({ ...draft, created_at: 1_700_000_000 });
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const saves = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const publish = vi.fn(async (draft: DraftEvent) => {
    // The spy records a call before it runs the function, so the first call sees a length of 1 and
    // waits at gate 0, the second at gate 1. Gate 1 is never opened, as the test only looks at the
    // draft passed to publish.
    await saves[publish.mock.calls.length - 1]?.promise;
    newest = juno.sign(draft);
    return newest;
  });
  const { draw, account } = createEditor(StandaloneEmojiEditorPage);
  await draw();
  account.logIn({
    pubkey: juno.pubkey,
    publish,
    updateUserEmojiListEvent: async () => {},
    checkLogin: async (action) => action?.(),
  });
  const saveButton = page.getByRole("button", { name: "Save" });
  await page.getByLabelText("shortcode").fill("snu");
  await page.getByLabelText("Image URL").fill("https://m.example/sun.png");
  await saveButton.click();
  // The correction must be typed while the first save is under way, so this waits until publish
  // has been called with "snu".
  await expect.poll(() => publish.mock.calls.length).toBe(1);
  await page.getByLabelText("shortcode").fill("sun");
  saves[0]?.resolve();
  await expect.element(saveButton).toBeEnabled();
  await saveButton.click();
  // The first save has put "snu" in the list. If the correction counted as an addition, both names
  // would be in the tags; only "sun" may be left.
  await expect
    .poll(() => publish.mock.calls[1]?.[0].tags)
    .toEqual([["emoji", "sun", "https://m.example/sun.png"]]);
});

test("a set that is being made outlives its page, and can be begun anew", async () => {
  sessionStorage.clear();
  const { draw } = createEditor();
  const title = page.getByLabelText("Title");
  const names = page.getByLabelText("shortcode");
  const first = await draw();
  await title.fill("Weather");
  await names.fill("sun");
  await page.getByRole("button", { name: "Add emoji" }).click();
  // Counting starts at 0, so this is the second row. Neither row has an address, which shows that
  // unfinished rows are kept too.
  await names.nth(1).fill("rain");
  await first.unmount();

  await draw();
  await expect.element(title).toHaveValue("Weather");
  await expect.element(names.nth(1)).toHaveValue("rain");
  await page.getByRole("button", { name: "Discard" }).click();
  await expect.element(title).toHaveValue("");
  // Without nth the locator has to match a single field, so discarding must also take away the
  // added row.
  await expect.element(names).toHaveValue("");
});

test("who wants to change the own emoji while relays are silent hears of it", async () => {
  // The lookup of the newest list is made to fail, so the page must show the message and not an
  // empty editor.
  vi.spyOn(clientService, "changeOwnEvent").mockRejectedValue(new Error("Silence"));
  onTestFinished(() => void vi.restoreAllMocks());
  const { draw, account } = createEditor(StandaloneEmojiEditorPage);
  await draw();
  account.logIn({ pubkey: "a".repeat(64) });
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
});
