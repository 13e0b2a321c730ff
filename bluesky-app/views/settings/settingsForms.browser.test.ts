/*
 * Drives the muted words and advanced settings screens in a real browser, through labels and
 * buttons as a user would. Each test opens a screen over fakes that keep their state in memory,
 * then checks both what is shown and what reached the fake. Toasts and page reloads are mocked for
 * the whole run, so their recorded calls and the stored App View choice have to be cleared between
 * tests.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { Signal } from "../../core/signals.ts";
import type { MutedWord, PreferenceRecord } from "../../core/wire.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { PermissionsDeclinedError } from "../../plugins/pluginService.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { settingsAdvancedView } from "./settingsAdvanced.view.ts";
import { settingsMutedWordsView } from "./settingsMutedWords.view.ts";

/**
 * vi.mock factories are moved above the imports, so the mocks they use must exist by then; a plain
 * const would not be initialised yet.
 */
const { showToast, reloadPage } = vi.hoisted(() => ({ showToast: vi.fn(), reloadPage: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));
// The rest of the module stays real, since the advanced screen imports onStay from it. Just the
// functions that would take the test page elsewhere are replaced.
vi.mock("../../core/pageLife/leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  leaveTo: vi.fn(),
  reloadPage,
  redirectTo: vi.fn(),
}));

const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Keeps the text of each toast in order and drops its options.
 */
const toasts = () => showToast.mock.calls.map(([text]) => text);
let screen: ShownScreen | undefined;
beforeEach(() => {
  // A choice left in storage would decide which App View the form starts with.
  localStorage.removeItem("appview-config");
  scrollLocks.setContainerProvider(() => document.body);
  // Several tests provoke failures on purpose; this keeps what they log out of the output.
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  screen?.hide();
  // Clears the recorded calls but leaves the implementations in place.
  vi.clearAllMocks();
  localStorage.removeItem("appview-config");
  document.body.replaceChildren();
});

/**
 * Opens the screen over a pretend server that holds one preference record. The returned readWords
 * looks at what that server holds, not at what the screen shows.
 */
async function openMutedWords(items: MutedWord[]) {
  let stored: PreferenceRecord[] = [{ $type: "app.bsky.actor.defs#mutedWordsPref", items }];
  const updatePreferences = vi.fn(async (records: PreferenceRecord[]) => {
    stored = records;
  });
  // The clone gives the data layer its own copy, so a change made to it can reach the stored
  // records through updatePreferences alone.
  const dataLayer = makeDataLayer({ getPreferences: async () => structuredClone(stored), updatePreferences });
  // Loaded before the screen opens, so that these tests start from known words and not from the
  // waiting state.
  await dataLayer.preferencesProvider.requirePreferences();
  screen = await openScreen(settingsMutedWordsView, { context: { dataLayer } });
  // This relies on the muted words record staying first in what is written back.
  const readWords = () => (stored[0] as unknown as { items: MutedWord[] }).items;
  return { readWords, updatePreferences };
}

test("nobody is told that nothing is muted before that is known", async () => {
  // Each call fails until the mock is given a new answer below, so a repeated request can't hide
  // the error early.
  const getPreferences = vi.fn(async (): Promise<PreferenceRecord[]> => Promise.reject(createRefusal(400)));
  const dataLayer = makeDataLayer({ getPreferences });
  screen = await openScreen(settingsMutedWordsView, { context: { dataLayer } });
  await expect.element(page.getByRole("alert")).toHaveTextContent("Error loading muted words");
  expect(screen.root.textContent).not.toContain("You haven't muted");
  // No record at all now counts as a known answer, and only then may the screen say that nothing
  // is muted.
  getPreferences.mockResolvedValue([]);
  await userEvent.click(button("Try again"));
  await expect.element(page.getByText("You haven't muted any words or tags yet")).toBeVisible();
});

test("a word is muted as the form says, which keeps its choices until the word is stored", async () => {
  const { readWords, updatePreferences } = await openMutedWords([]);
  const word = page.getByPlaceholder("Enter a word or tag");
  // Just the first attempt fails; the second falls through to the implementation that stores.
  updatePreferences.mockRejectedValueOnce(new Error("offline"));
  await userEvent.click(page.getByText("7 days"));
  await userEvent.click(page.getByText("Tags only"));
  await userEvent.click(page.getByText("Exclude users you follow"));
  await expect.element(button("Add")).toBeDisabled();
  // The blanks and the hash are dropped on the way: " #birds " is stored as "birds", and "Tags
  // only" becomes the target "tag".
  await userEvent.type(word, " #birds ");
  await userEvent.click(button("Add"));
  await expect.element(page.getByRole("alert")).toHaveTextContent("offline");
  // Nothing is chosen again before this second press, so the record checked below proves that the
  // failed attempt kept the word and its three choices.
  await userEvent.click(button("Add"));
  await expect.element(page.getByText("Expires in 7 days • Excludes users you follow")).toBeVisible();
  expect(readWords()).toMatchObject([
    { value: "birds", targets: ["tag"], actorTarget: "exclude-following", expiresAt: expect.any(String) },
  ]);
  // After success the form is back at its defaults, with an empty word and no expiry.
  await expect.element(word).toHaveValue("");
  await expect.element(page.getByLabelText("Forever")).toBeChecked();
  await expect.element(button("Add")).toBeDisabled();
});

test("a word whose answer got lost is added once, and stays when another one follows", async () => {
  const { readWords, updatePreferences } = await openMutedWords([]);
  const store = updatePreferences.getMockImplementation();
  // The order matters: the word is stored first and the error comes after, so the server has it
  // while the client takes the attempt for a failure.
  const loseAnswer = async (records: PreferenceRecord[]) => {
    await store?.(records);
    throw new Error("offline");
  };
  updatePreferences.mockImplementationOnce(loseAnswer).mockImplementationOnce(loseAnswer);
  const word = page.getByPlaceholder("Enter a word or tag");
  await userEvent.type(word, "spoilers");
  // Both attempts reach the server. If the second added the word anew, the final list would read
  // "spoilers", "spoilers", "finale".
  for (const calls of [1, 2]) {
    await userEvent.click(button("Add"));
    // The words about the first failure can still stand there.
    await vi.waitFor(() => expect(updatePreferences).toHaveBeenCalledTimes(calls));
    await expect.element(page.getByRole("alert")).toHaveTextContent("offline");
  }
  // A changed word has to count as a new one, not as a correction of the word whose answer was
  // lost.
  await userEvent.fill(word, "finale");
  await userEvent.click(button("Add"));
  await expect.element(word).toHaveValue("");
  expect(readWords().map(({ value }) => value)).toEqual(["spoilers", "finale"]);
});

test("of two old words without an id only the chosen one goes", async () => {
  // Without an id, a word can't be told from another by comparing ids: both would be undefined,
  // and removing one could take both.
  const old = (value: string): MutedWord => ({ value, targets: ["content"], actorTarget: "all" });
  const { readWords } = await openMutedWords([old("cats"), old("dogs")]);
  // The screen lists words in reverse, so the first button belongs to "dogs", stored second, and
  // "cats" is what remains.
  await userEvent.click(button("Remove muted word").first());
  await userEvent.click(button("Remove"));
  await vi.waitFor(() => expect(readWords().map(({ value }) => value)).toEqual(["cats"]));
});

test("an expired word is renewed for ever", async () => {
  const expired: MutedWord = {
    id: "1",
    value: "cats",
    targets: ["content", "tag"],
    actorTarget: "all",
    expiresAt: "2020-01-01T00:00:00.000Z",
  };
  const { readWords } = await openMutedWords([expired]);
  await expect.element(page.getByText("Expired")).toBeVisible();
  await userEvent.click(button("Renew muted word"));
  await userEvent.click(page.getByRole("dialog").getByText("Forever"));
  // Renewing for ever takes the expiry away instead of moving it to a later date.
  await vi.waitFor(() => expect(readWords()[0]?.expiresAt).toBeUndefined());
  await expect.poll(() => button("Renew muted word").query()).toBeNull();
});

/** A push service whose outside service answers as the test says. */
async function openAdvanced({ serviceDid = null as string | null } = {}) {
  // The service's choice lives in a signal, read through the getter below, so that the screen
  // redraws when the fake changes it.
  const $did = new Signal.State(serviceDid);
  const push = {
    get serviceDid() {
      return $did.get();
    },
    previewService: vi.fn(async (did: string) => ({ did, name: did, authUrl: null })),
    selectService: vi.fn(async (did: string) => $did.set(did)),
    clearService: vi.fn(async () => $did.set(null)),
  };
  const installUnregisteredPlugin = vi.fn(async () => ({ id: "p", name: "Clock" }));
  screen = await openScreen(settingsAdvancedView, {
    context: { pushNotificationService: push, pluginService: { installUnregisteredPlugin } },
  });
  return { push, installUnregisteredPlugin };
}

test("an own App View is stored without stray blanks, and keeps nobody from the other forms", async () => {
  await openAdvanced();
  const save = button("Save and reload");
  const repo = page.getByLabelText("Repo URL");
  // Typed first and checked at the very end, to show that the redraws and the save of the App View
  // form leave this field alone.
  await userEvent.type(repo, "https://github.com/a/b");
  // Text in the plugin form must not make the App View form look changed.
  await expect.element(save).toBeDisabled();
  const choice = page.getByRole("combobox", { name: "App View" });
  await userEvent.selectOptions(choice, "Custom");
  await userEvent.type(page.getByLabelText("App View service DID"), "did:web:a.example#bsky_appview ");
  // A lone blank satisfies the browser's check for a required field but trims to nothing, so the
  // form's own message has to appear.
  await userEvent.type(page.getByLabelText("Chat service DID"), " ");
  await userEvent.click(save);
  await expect.element(page.getByText("Invalid App View configuration")).toBeVisible();
  await userEvent.selectOptions(choice, "Bluesky");
  // This is the choice already in force, so there is nothing to save.
  await expect.element(save).toBeDisabled();
  await userEvent.selectOptions(choice, "Custom");
  // Only the chat DID is typed again. The App View DID expected in storage must therefore have
  // survived the switch to the preset and back.
  await userEvent.type(page.getByLabelText("Chat service DID"), "did:web:a.example#bsky_chat");
  await userEvent.click(save);
  // One call in total: the attempt with the blank DID must not have reloaded the page.
  expect(reloadPage).toHaveBeenCalledTimes(1);
  expect(JSON.parse(localStorage.getItem("appview-config") ?? "")).toEqual({
    id: "custom",
    appViewServiceDid: "did:web:a.example#bsky_appview",
    chatServiceDid: "did:web:a.example#bsky_chat",
  });
  await expect.element(repo).toHaveValue("https://github.com/a/b");
});

test("a push service is reached before it is chosen", async () => {
  const { push } = await openAdvanced({ serviceDid: "did:web:own.example" });
  // An inexact match would also find the labels of the App View and chat service DIDs.
  const field = page.getByLabelText("Service DID", { exact: true });
  await expect.element(field).toHaveValue("did:web:own.example");
  const save = button("Save");
  await expect.element(save).toBeDisabled();
  // A bare host name is no DID, which needs the "did:" prefix, so this is answered with a message
  // about the form of the input.
  await userEvent.fill(field, "push.example");
  await userEvent.click(save);
  await expect.element(page.getByText("Please enter a valid DID.")).toBeVisible();
  await userEvent.fill(field, "did:web:push.example");
  // One failed preview leaves the service unselected. The next press gets the default answer and
  // goes on to select it.
  push.previewService.mockRejectedValueOnce(new Error("offline"));
  await userEvent.click(save);
  await expect.element(page.getByText(/Couldn't reach that service/)).toBeVisible();
  expect(push.selectService).not.toHaveBeenCalled();
  await userEvent.click(save);
  // Once selected, the field equals the service in force, which disables the button again.
  await expect.element(save).toBeDisabled();
  await userEvent.selectOptions(page.getByRole("combobox", { name: "Push notification service" }), "None");
  await userEvent.click(save);
  // Exactly these two toasts: the invalid DID and the unreachable service are told in the form
  // alone.
  await vi.waitFor(() =>
    expect(toasts()).toEqual([
      "Selected notification service: did:web:push.example",
      "Selected notification service: None",
    ]),
  );
});

test("a plugin's address stays until the plugin is there", async () => {
  const { installUnregisteredPlugin } = await openAdvanced();
  // The two failures are used up in this order. Declined permissions are the user's own decision
  // and bring no toast, while the failed download is told with its message.
  installUnregisteredPlugin.mockRejectedValueOnce(new PermissionsDeclinedError());
  installUnregisteredPlugin.mockRejectedValueOnce(new Error("Failed to fetch manifest"));
  const repo = page.getByLabelText("Repo URL");
  await userEvent.type(repo, " https://github.com/a/b ");
  for (const shown of [[], ["Failed to fetch manifest"]]) {
    await userEvent.click(button("Install"));
    await vi.waitFor(() => expect(toasts()).toEqual(shown));
    // The field keeps the text exactly as typed, blanks included, until an install succeeds.
    await expect.element(repo).toHaveValue(" https://github.com/a/b ");
  }
  await userEvent.click(button("Install"));
  await expect.element(repo).toHaveValue("");
  // The blanks are trimmed only from what is handed to the plugin service.
  expect(installUnregisteredPlugin).toHaveBeenLastCalledWith("https://github.com/a/b");
});
