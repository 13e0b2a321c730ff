/*
 * Plays through editing and saving the mailbox relays in a browser, with the account and the
 * relays replaced by fakes. The draw helper logs a user in with the list known so far, while
 * saving works on a second, newest list, so the two can differ. Publishing stays open until a test
 * releases it, which leaves room to edit, leave or fail in between. Unsaved edits outlive the page
 * under a key made from the pubkey, and some tests draw twice to find them again.
 */
import "../../../ui/tokens.css";
import "../../../ui/base.css";
import type { NostrEvent } from "nostr-tools/core";
import { RelayList } from "nostr-tools/kinds";
import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { changeLanguage } from "../../../i18n/interfaceLanguage.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import type { OwnEventChange } from "../../../services/client/ownEventChanges.ts";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { parseRelayList } from "../../../services/events/relayList.ts";
import { tabStore } from "../../../services/settings/tabStore.ts";
import { clientService } from "../../../services/singletons.ts";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { MailboxSettings } from "./MailboxSettings.tsx";

// The client service is shared by the tests, so its replaced method has to be put back after each.
afterEach(() => vi.restoreAllMocks());

let pubkey = "";
// A UUID without its hyphens has 32 hex digits; twice that gives the 64 of a pubkey. A new one for
// each test keeps the unsaved edits of one test out of the next, while two draws within a test
// share them.
beforeEach(() => {
  pubkey = crypto.randomUUID().replaceAll("-", "").repeat(2);
});

const field = page.getByPlaceholder("Add a new relay");
const save = page.getByRole("button", { name: "Save" });
/**
 * Takes every link on the page for a relay row and reads its text as an address, so a link with
 * other text would make this throw.
 */
const listRows = () =>
  page
    .getByRole("link")
    .all()
    .map((row) => new URL(row.element().textContent ?? "").host);

/**
 * An r tag without a marker stands for both reading and writing. The slash at the end matches the
 * normalized form that typed relays get.
 */
const createList = (...hosts: string[]) =>
  createFakeEvent({ kind: RelayList, tags: hosts.map((host) => ["r", `wss://${host}/`]) });

/** A logged-in user and relays that have `newest`. What is published waits until `release` is called. */
async function draw(known: NostrEvent | null, newest: NostrEvent | null) {
  const { page: account, wrapper: Providers } = createTestProviders();
  const published: string[][][] = [];
  let release: (error?: Error) => void = () => {};
  vi.spyOn(clientService, "changeOwnEvent").mockImplementation(
    async <T,>({ change, save: publish }: OwnEventChange<T>) => {
      // The change is applied to the newest list, not to the one on view. When it gives no draft,
      // nothing is published.
      const draft = await change(newest);
      return draft && publish(draft);
    },
  );
  // Logs the same user in again with another list. It also serves as the answer to a save, so the
  // saved event becomes the account's list.
  function show(event: NostrEvent | null): void {
    account.logIn({
      pubkey,
      relayList: parseRelayList(event),
      // The list is on view before the one who saves it hears of it.
      updateRelayListEvent: async (saved) => flushSync(() => show(saved)),
      // Notes the tags at once but settles only on release: with an error it rejects, otherwise it
      // gives an event made from the draft.
      publish: (draft) =>
        new Promise((resolve, reject) => {
          published.push(draft.tags);
          release = (error) => (error ? reject(error) : resolve(createFakeEvent(draft)));
        }),
    });
  }
  const { unmount } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <MailboxSettings />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  // The field is drawn only when there is a pubkey and a relay list, so seeing it means that the
  // editor is ready.
  show(known);
  await expect.element(field).toBeVisible();
  // Wrapped in a function because the variable is replaced with each publish; handing out its
  // present value would give the tests the empty first one.
  return { show, published, unmount, release: (error?: Error) => release(error) };
}

test("a list that arrives late takes no edit away, and loses nothing when that is saved", async () => {
  const list = createList("a.example", "b.example");
  const { show, published, release } = await draw(null, list);
  await userEvent.fill(field, "x.example");
  await userEvent.keyboard("{Enter}");
  // The list arrives with an edit pending, so the page keeps showing x.example alone. Saving then
  // merges that edit into the newest list, which gives three relays.
  show(list);
  await expect.poll(listRows).toEqual(["x.example"]);
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  expect(published[0]?.map(([, url]) => url).toSorted()).toEqual([
    "wss://a.example/",
    "wss://b.example/",
    "wss://x.example/",
  ]);
  release();
  await expect.poll(() => listRows().toSorted()).toEqual(["a.example", "b.example", "x.example"]);
  await expect.element(save).toBeDisabled();
});

test("a relay typed just before saving goes with it; one added meanwhile is still to be saved", async () => {
  // With the next one they are too many, which must not move the button away from the press.
  const hosts = ["a.example", "b.example", "c.example", "d.example"];
  // Four relays are the most that raise no alert; x.example is the fifth and brings it up.
  const list = createList(...hosts);
  const { published, release } = await draw(list, list);
  await expect.element(save).toBeDisabled();
  // No Enter here: pressing the button takes the focus from the field, and leaving the field adds
  // the text.
  await userEvent.type(field, "x.example");
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toEqual([createList(...hosts, "x.example").tags]));
  // Added while the first publish is still open, so it is not in the noted tags and must keep the
  // button enabled after the release.
  await userEvent.type(field, "z.example{Enter}");
  release();
  await expect.element(save).toBeEnabled();
  expect(listRows()).toEqual([...hosts, "x.example", "z.example"]);
});

test("a relay that is taken out again while it is being saved stays out, and that is still to be saved", async () => {
  const list = createList("a.example");
  const { published, release } = await draw(list, list);
  await userEvent.type(field, "slip.example{Enter}");
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  // The list being published still holds slip.example. Once it is saved, the removal is applied to
  // it again, which leaves a difference and so something to save.
  await userEvent.click(page.getByRole("button", { name: /Remove: .*slip.example/ }));
  release();
  await expect.element(save).toBeEnabled();
  expect(listRows()).toEqual(["a.example"]);
});

test("who leaves without saving reads so, and finds the change again", async () => {
  const list = createList("a.example");
  const { unmount } = await draw(list, list);
  const notice = page.getByText("Your changes are not saved yet");
  await expect.element(notice).not.toBeInTheDocument();
  await userEvent.type(field, "x.example{Enter}");
  await expect.element(notice).toBeVisible();
  // Waits until the edit is in the store; leaving earlier could leave nothing for the second draw
  // to find.
  await expect.poll(() => tabStore.read(`unsaved mailbox ${pubkey}`)).toContain("x.example");
  await unmount();
  // The account's list has gained b.example meanwhile, yet the kept edit is what shows. Discarding
  // it starts again from the account's list.
  await draw(createList("a.example", "b.example"), null);
  expect(listRows()).toEqual(["a.example", "x.example"]);
  await userEvent.click(page.getByRole("button", { name: "Discard" }));
  expect(listRows()).toEqual(["a.example", "b.example"]);
  await expect.element(notice).not.toBeInTheDocument();
});

test("who leaves while the list is being saved finds it saved", async () => {
  const list = createList("a.example");
  const { published, unmount, release } = await draw(list, list);
  await userEvent.type(field, "x.example{Enter}");
  await expect.poll(() => tabStore.read(`unsaved mailbox ${pubkey}`)).toContain("x.example");
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  // Leaving comes before the release, so the save ends with no editor on the page.
  await unmount();
  release();
  // If the kept edit is still found, its relays equal the account's list, so the editor starts
  // afresh from that and sees no change.
  await draw(createList("a.example", "x.example"), null);
  await expect.poll(listRows).toEqual(["a.example", "x.example"]);
  await expect.element(page.getByText("Your changes are not saved yet")).not.toBeInTheDocument();
  await expect.element(save).toBeDisabled();
});

test("after a failure the edits are there, to be saved again", async () => {
  const list = createList("a.example", "b.example");
  const { published, release } = await draw(list, list);
  await userEvent.click(page.getByRole("button", { name: /Remove: .*b.example/ }));
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  // A failed save must not touch the form: b.example stays out and the button can be pressed
  // again.
  release(new Error("silent relays"));
  await expect.element(save).toBeEnabled();
  expect(listRows()).toEqual(["a.example"]);
});

test("one relay in two ways of writing is one; a slip is said under the field", async () => {
  const { published } = await draw(createList("a.example"), null);
  // Both spellings normalize to the same relay address, so the check refuses the text and leaves
  // it in the field.
  await userEvent.fill(field, "https://a.example");
  await userEvent.click(page.getByRole("button", { name: "Add" }));
  await expect.element(page.getByRole("alert")).toHaveTextContent("Relay already exists");
  // Typing clears the message without checking again; the text still names the same relay.
  await userEvent.type(field, "/");
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  expect(published).toEqual([]);
});

test("on a small phone relays can be told apart, also where the words beside them are long", async () => {
  await page.viewport(360, 800);
  // The addresses begin alike and differ in the middle, so a cut could make them look the same.
  await draw(createList("nostr-pub.north.example", "nostr-pub.south.example"), null);
  onTestFinished(() => changeLanguage("en"));
  await changeLanguage("ru");
  // Waits for the Russian scope label, so the rows are measured with the long words beside them.
  await expect.element(page.getByText("Чтение & Запись").first()).toBeVisible();
  for (const link of page.getByRole("link").elements()) {
    const address = link.lastElementChild;
    // Just the height is compared: an address may wrap onto more lines, but none of them may be
    // cut off.
    expect(address?.scrollHeight).toBe(address?.clientHeight);
  }
});
