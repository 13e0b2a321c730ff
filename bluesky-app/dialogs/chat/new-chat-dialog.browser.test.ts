/*
 * Drives the new chat dialog in a browser with its real styles, from the service that opens it to
 * the router call that ends it. The tests cover starting a chat with one person, gathering and
 * naming a group, and what is kept or forgotten when the dialog closes, fails or vanishes with its
 * page. openDialog supplies default answers that a test can override one by one. HeldAnswers keeps
 * a request unanswered until the test releases it, so that states in between can be checked. The
 * router and toasts are mocks shared by all tests and are cleared after each.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/chat.css";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { Router } from "../../core/router.ts";
import { readUnsent } from "../../core/utils.ts";
import { createOutage, createRefusal, HeldAnswers } from "../../dataLayer/requests/fixture.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { NewChatService } from "./newChatService.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const open = { associated: { chat: { allowIncoming: "all" } } };
const me = makeAccount("me");
const ana = makeAccount("ana", open);
const bo = makeAccount("bo", open);
const closed = makeAccount("closed", { associated: { chat: { allowIncoming: "none" } } });

const go = vi.fn(async () => {});
/**
 * Operations given by a test replace the defaults of the same name. The limit of 2 counts the
 * creator, so a group is full as soon as one person is chosen.
 */
async function openDialog(operations: object = {}, options = { groupChatsEnabled: true }) {
  const dataLayer = makeDataLayer({
    // The closed account is among the follows on purpose: suggestions leave it out, while search
    // results show it disabled.
    getFollows: async () => ({ follows: [ana, bo, closed] }),
    getChatActorStatus: async () => ({ canCreateGroups: true, groupMemberLimit: 2 }),
    searchProfilesTypeahead: async () => ({ actors: [closed, me, ana] }),
    ...operations,
  });
  // The current user has to be known before the dialog opens, since the lists leave that account
  // out.
  dataLayer.dataStore.$currentUser.set(me);
  const service = new NewChatService(dataLayer, options);
  await service.openNewChatDialog();
  return { service, dataLayer };
}
/**
 * Reduces each row to its name and whether it is disabled, so one comparison covers order, content
 * and state.
 */
const rows = () =>
  [...document.querySelectorAll<HTMLElement>(".sheet-search-results .profile-row")].map((row) => [
    row.querySelector(".profile-row-name")?.textContent?.trim(),
    row.matches(":disabled") ? "disabled" : "",
  ]);
const button = (name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  // The dialog navigates through window.router, not through an argument, so the mock has to be
  // placed there.
  window.router = { go } as unknown as Router;
  for (const method of ["error", "warn", "debug"] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(async () => {
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  await frames();
  document.body.replaceChildren();
  // Groups kept for a later page would otherwise turn up in the next test's dialog.
  sessionStorage.clear();
  vi.restoreAllMocks();
  go.mockClear();
  showToast.mockClear();
});

test("a suggestion starts a chat; only one dialog opens at a time", async () => {
  const { service } = await openDialog({
    getConvoForMembers: async () => ({ convo: { id: "c 1", members: [me, ana] } }),
  });
  // The second call comes while the first dialog is still open and must not add another.
  await service.openNewChatDialog();
  expect(document.querySelectorAll("new-chat-dialog")).toHaveLength(1);
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      ["ana", ""],
      ["bo", ""],
    ]),
  );
  await userEvent.click(button(/^ana/));
  // The space in the id "c 1" shows that the id is encoded for the path.
  await vi.waitFor(() => expect(go).toHaveBeenCalledWith("/messages/c%201"));
  await vi.waitFor(() => expect(document.querySelector("new-chat-dialog")).toBeNull());
});

// Each row gives the answer to the second request. A new convo is opened under its new id, an
// outage falls back on the known "old" one, and a refusal leads to a toast and no navigation.
test.each([
  ["is begun again", async () => ({ convo: { id: "new", members: [me, ana] } }), "/messages/new"],
  ["opens as it is known while no answer comes", () => Promise.reject(createOutage()), "/messages/old"],
  ["stays closed when the other one refuses", () => Promise.reject(createRefusal(400)), null],
])("a chat that was left on another device %s", async (_case, answer: () => Promise<unknown>, path) => {
  const getConvoForMembers = vi.fn(answer);
  // Only the first call gets this answer; it goes to the ensureConvoForProfile call below, which
  // makes the chat known before the click.
  getConvoForMembers.mockResolvedValueOnce({ convo: { id: "old", members: [me, ana] } });
  const { dataLayer } = await openDialog({ getConvoForMembers });
  await dataLayer.declarative.ensureConvoForProfile(ana.did);
  await userEvent.click(button(/^ana/));
  // Waits for exactly one outcome, either a navigation or an error toast.
  await vi.waitFor(() => expect(go.mock.calls.length + showToast.mock.calls.length).toBe(1));
  expect(go.mock.calls).toEqual(path ? [[path]] : []);
});

test("whoever has gone on before the chat has begun stays there", async () => {
  const { href } = window.location;
  // Registered before the address is changed, so that it is put back even when an expectation
  // fails.
  onTestFinished(() => window.history.replaceState(null, "", href));
  const convo = new HeldAnswers<object>();
  const { dataLayer } = await openDialog({ getConvoForMembers: convo.ask });
  await userEvent.click(button(/^ana/));
  // The address may change only once the request is on its way, because the dialog notes its
  // starting page at that moment.
  await vi.waitFor(() => expect(convo.count).toBe(1));
  window.history.replaceState(null, "", "/feeds");
  convo.release(0, { convo: { id: "c", members: [me, ana] } });
  // The convo in the store proves that the answer has arrived; the extra frames then give a wrong
  // navigation time to happen.
  await vi.waitFor(() => expect(dataLayer.dataStore.$convos.get("c")).toBeTruthy());
  await frames();
  expect(go).not.toHaveBeenCalled();
});

test("the search keeps its text and caret, and leaves nothing behind for the next dialog", async () => {
  const { dataLayer } = await openDialog();
  // After "anna" two steps left put the caret at 2, and Backspace removes the first n: "ana" with
  // the caret at 1. A redraw that wrote the value again could send the caret to the end.
  await userEvent.keyboard("anna{ArrowLeft}{ArrowLeft}{Backspace}");
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      ["ana", ""],
      ["closed", "disabled"],
    ]),
  );
  const field = document.activeElement as HTMLInputElement;
  expect([field.value, field.selectionStart]).toEqual(["ana", 1]);
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.querySelector("new-chat-dialog")).toBeNull());
  expect(dataLayer.derived.$chatRecipientSearchResults.get()).toBeNull();
});

test("a group takes its members up to the limit, and a name that is complete", async () => {
  const created = new HeldAnswers<unknown>();
  const createGroupChat = vi.fn((_name: string, _dids: string[]) => created.ask());
  await openDialog({ createGroupChat });
  await userEvent.click(button("New group chat"));
  await vi.waitFor(() => expect(rows()).toHaveLength(2));
  // With bo chosen, ana is disabled, but bo stays enabled so that the choice can be undone.
  await userEvent.click(button(/^bo/));
  expect(rows()).toEqual([
    ["ana", "disabled"],
    ["bo", ""],
  ]);
  await userEvent.click(button("Next"));
  const create = button("Create");
  await expect.element(create).toBeDisabled();
  await userEvent.keyboard("茶");
  const field = document.activeElement;
  // Confirms the word of an input method, not the group.
  field?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
  expect(createGroupChat).not.toHaveBeenCalled();
  // The space makes the name "茶 ", which is sent trimmed. The second Enter arrives while the first
  // request is running and must not create another group.
  await userEvent.keyboard(" {Enter}{Enter}");
  await vi.waitFor(() => expect(createGroupChat).toHaveBeenCalledOnce());
  expect(createGroupChat.mock.lastCall?.slice(0, 2)).toEqual(["茶", [bo.did]]);
  // While the request is running nothing may be kept, or a new page would offer a group that may
  // already exist.
  expect(readUnsent("group")).toBeNull();
  created.release(0, Promise.reject(new TypeError("offline")));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledOnce());
  // After the failure the group is kept again, with the name as typed and not as trimmed.
  expect(readUnsent("group")).toMatchObject({ name: "茶 " });
  await userEvent.click(create);
  await vi.waitFor(() => expect(createGroupChat).toHaveBeenCalledTimes(2));
  created.release(1, { convo: { id: "g", members: [me, bo] } });
  await vi.waitFor(() => expect(go).toHaveBeenCalledWith("/messages/g"));
});

test("who was chosen doesn't go away without a question", async () => {
  await openDialog();
  await userEvent.click(button("New group chat"));
  await userEvent.click(button(/^bo/));
  await userEvent.keyboard("a{Escape}");
  // Cancel answers the question that Escape has raised, so the dialog and the chosen person both
  // stay.
  await userEvent.click(button("Cancel"));
  expect(document.querySelectorAll(".new-chat-member")).toHaveLength(1);
  await userEvent.keyboard("{Escape}");
  await userEvent.click(button("Discard"));
  await vi.waitFor(() => expect(document.querySelector("new-chat-dialog")).toBeNull());
});

test("whom somebody has gathered when a phone ends the page is there again, until it is discarded", async () => {
  // Removes the dialog without closing it, so the step that forgets the kept group on closing
  // doesn't run.
  const endPage = () => document.body.replaceChildren();
  await openDialog();
  await userEvent.click(button("New group chat"));
  await userEvent.click(button(/^bo/));
  endPage();
  await openDialog();
  // Members without a name bring the dialog back at the step where members are gathered.
  await vi.waitFor(() => expect(document.querySelectorAll(".new-chat-member")).toHaveLength(1));
  await userEvent.click(button("Next"));
  await userEvent.fill(page.getByPlaceholder("Group name"), "Tea");
  endPage();
  await openDialog();
  // With a name kept as well, it comes back at the naming step.
  await expect.element(page.getByPlaceholder("Group name")).toHaveValue("Tea");
  await expect.element(button("Create")).toBeEnabled();
  await userEvent.keyboard("{Escape}");
  await userEvent.click(button("Discard"));
  await vi.waitFor(() => expect(document.querySelector("new-chat-dialog")).toBeNull());
  await openDialog();
  // Discarding has forgotten the group, so the dialog starts at its first step again.
  await expect.element(button("New group chat")).toBeVisible();
});

test("a name that is too long cannot be used, and going back forgets it but not the members", async () => {
  await openDialog();
  await userEvent.click(button("New group chat"));
  await vi.waitFor(() => expect(rows()).toHaveLength(2));
  await userEvent.click(button(/^bo/));
  await userEvent.click(button("Next"));
  const field = page.getByPlaceholder("Group name");
  // Each of these emoji is one grapheme made of five UTF-16 units, so 50 of them are 250 units
  // long and still fit.
  await userEvent.fill(field, "👩‍🚀".repeat(50));
  await expect.element(button("Create")).toBeEnabled();
  await userEvent.fill(field, "👩‍🚀".repeat(51));
  await expect.element(button("Create")).toBeDisabled();
  expect(document.querySelector(".field-counter.overflow")?.textContent).toBe("51/50");
  await userEvent.click(button("Back"));
  expect(document.querySelectorAll(".new-chat-member")).toHaveLength(1);
  await userEvent.click(button("Next"));
  await expect.element(field).toHaveValue("");
  // The first Back returns to the members, the second to the start, and only the second clears who
  // was chosen.
  await userEvent.click(button("Back"));
  await userEvent.click(button("Back"));
  await userEvent.click(button("New group chat"));
  expect(document.querySelectorAll(".new-chat-member")).toHaveLength(0);
});

test("a new account is told why it cannot create groups", async () => {
  await openDialog({ getChatActorStatus: async () => ({ canCreateGroups: false }) });
  // Until the status has arrived the entry counts as allowed, so the click has to wait for this
  // class. The entry only looks disabled: it still takes the click and explains itself.
  await vi.waitFor(() => expect(document.querySelector(".new-chat-group-entry.disabled")).not.toBeNull());
  await userEvent.click(button("New group chat"));
  await expect.element(page.getByText("Your account is too new")).toBeVisible();
});
