import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/profile.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { ListView, ListWithMembership, Profile } from "../../core/wire.ts";
import { createOutage } from "../../dataLayer/requests/fixture.ts";
import { ProfileInteractionHandler } from "../../interactionHandlers/profiles.ts";
import { makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { AddToListsDialog } from "./add-to-lists-dialog.ts";
import { ManageListMembersDialog } from "./manage-list-members-dialog.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const ME = makeAccount("me");
const makeList = (name: string, members: Partial<ListView> = {}) =>
  ({
    uri: `at://did:plc:me/app.bsky.graph.list/${name}`,
    name,
    purpose: "app.bsky.graph.defs#curatelist",
    creator: ME,
    ...members,
  }) as ListView;
const MAKERS = makeList("Makers");
const itemUri = (name: string) => `at://did:plc:me/app.bsky.graph.listitem/${name}`;
const makeEntry = (list: ListView, member?: Profile) =>
  ({
    list,
    ...(member && { listItem: { uri: itemUri(member.displayName ?? ""), subject: member } }),
  }) as ListWithMembership;

const button = (name: string) => page.getByRole("button", { name, exact: true });

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
  showToast.mockClear();
});

function openAddToLists(operations: Parameters<typeof makeDataLayer>[0]): AddToListsDialog {
  const dialog = new AddToListsDialog();
  dialog.profile = makeAccount("jonas");
  dialog.dataLayer = makeDataLayer(operations);
  dialog.dataLayer.dataStore.$currentUser.set(ME);
  dialog.profileInteractionHandler = new ProfileInteractionHandler(dialog.dataLayer, null);
  document.body.append(dialog);
  dialog.open();
  return dialog;
}

test("an account goes on a list with one press, however often it is pressed, and off again", async () => {
  let finish: (answer: { uri: string }) => void = () => {};
  const createListItemRecord = vi.fn(
    () =>
      new Promise((resolve) => {
        finish = resolve;
      }),
  );
  const deleteListItemRecord = vi.fn(async () => ({}));
  const loud = makeList("Loud", {
    purpose: "app.bsky.graph.defs#modlist",
    creator: makeAccount("aiko") as never,
  });
  const dialog = openAddToLists({
    getListsWithMembership: async () => ({ listsWithMembership: [makeEntry(MAKERS), makeEntry(loud)] }),
    createListItemRecord,
    deleteListItemRecord,
  });
  await userEvent.dblClick(button("Add Makers"));
  await vi.waitFor(() =>
    expect(createListItemRecord).toHaveBeenCalledExactlyOnceWith(MAKERS.uri, "did:plc:jonas"),
  );
  expect(document.activeElement).toBe(button("Add Makers").element());
  finish({ uri: itemUri("new") });
  await userEvent.click(button("Remove Makers"));
  await vi.waitFor(() => expect(deleteListItemRecord).toHaveBeenCalledExactlyOnceWith(itemUri("new")));
  await expect.element(button("Add Makers")).toBeVisible();
  expect(showToast.mock.calls.map(([text]) => text)).toEqual(["Added to Makers", "Removed from Makers"]);
  const creators = [...dialog.querySelectorAll(".feeds-list-item-creator")].map((line) => line.textContent);
  expect(creators).toEqual(["User list by you", "Moderation list by @aiko.example"]);
});

test("a press on a row of an earlier visit waits for the lists as they are now", async () => {
  const createListItemRecord = vi.fn(async () => ({ uri: itemUri("second") }));
  let answer: (page: object) => void = () => {};
  const dialog = openAddToLists({
    getListsWithMembership: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
    createListItemRecord,
  });
  const jonas = makeAccount("jonas");
  dialog.dataLayer?.dataStore.$listsWithMembershipByActor.set(jonas.did, {
    listsWithMembership: [makeEntry(MAKERS)],
    cursor: null,
  });
  await userEvent.click(button("Add Makers"));
  answer({ listsWithMembership: [makeEntry(MAKERS, jonas)] });
  await expect.element(button("Remove Makers")).toHaveAttribute("aria-disabled", "false");
  expect(createListItemRecord).not.toHaveBeenCalled();
});

test("lists that cannot be loaded say why and come once the network is back; those of an earlier visit stay", async () => {
  const getListsWithMembership = vi.fn<() => Promise<object>>().mockRejectedValue(createOutage());
  const createListItemRecord = vi.fn(async () => ({ uri: itemUri("second") }));
  const dialog = openAddToLists({ getListsWithMembership, createListItemRecord });
  const failure = page.getByText("Could not load your lists.");
  await expect.element(failure).toBeVisible();
  dialog.dataLayer?.dataStore.$listsWithMembershipByActor.set("did:plc:jonas", {
    listsWithMembership: [makeEntry(MAKERS)],
    cursor: null,
  });
  // Whether he is on the list by now is not known.
  await userEvent.click(button("Add Makers"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledExactlyOnceWith("Could not load your lists.", { style: "error" }),
  );
  expect(createListItemRecord).not.toHaveBeenCalled();
  await expect.element(failure).toBeVisible();

  getListsWithMembership
    .mockResolvedValueOnce({ listsWithMembership: [makeEntry(MAKERS)], cursor: "2" })
    .mockResolvedValueOnce({ listsWithMembership: [makeEntry(makeList("Last"))] });
  window.dispatchEvent(new Event("online"));
  await expect.element(button("Add Last")).toBeVisible();
  await expect.element(failure).not.toBeInTheDocument();
  // They are known by now; only what another device may have done is asked.
  const count = getListsWithMembership.mock.calls.length;
  await userEvent.click(button("Add Makers"));
  await expect.element(button("Remove Makers")).toBeVisible();
  expect(getListsWithMembership).toHaveBeenCalledTimes(count + 1);
});

function openMembers({
  members,
  cursor,
  ...operations
}: { members: Profile[] | null; cursor?: string } & Record<string, unknown>) {
  const dialog = new ManageListMembersDialog();
  const items = members?.map((subject) => ({ uri: itemUri(subject.displayName ?? ""), subject }));
  const getList = vi.fn(async () => {
    if (!items) throw new Error("offline");
    return { list: MAKERS, items, cursor };
  });
  const createListItemRecord = vi.fn(async () => ({ uri: itemUri("new") }));
  dialog.dataLayer = makeDataLayer({
    getList,
    createListItemRecord,
    getFollows: async () => ({ subject: ME, follows: [makeAccount("jonas"), makeAccount("aiko")] }),
    ...operations,
  });
  dialog.dataLayer.dataStore.$currentUser.set(ME);
  dialog.list = MAKERS;
  const onChange = vi.fn();
  dialog.addEventListener("members-changed", onChange);
  document.body.append(dialog);
  dialog.open();
  return { dialog, getList, createListItemRecord, onChange };
}

test("people are added to a list, and a refused addition changes nothing", async () => {
  const { createListItemRecord, onChange } = openMembers({ members: [makeAccount("aiko")] });
  await expect.element(button("Remove aiko")).toBeVisible();
  createListItemRecord.mockRejectedValueOnce(new Error("offline"));
  await userEvent.click(button("Add jonas"));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalled());
  expect(showToast).toHaveBeenCalledExactlyOnceWith("Failed to add to list", { style: "error" });
  expect(onChange).not.toHaveBeenCalled();
  await expect.element(button("Add jonas")).toHaveAttribute("aria-busy", "false");
  await userEvent.click(button("Add jonas"));
  await expect.element(button("Remove jonas")).toBeVisible();
  expect(onChange).toHaveBeenCalledOnce();
});

test.each([
  { name: "beyond the members that are read", members: [makeAccount("aiko")], cursor: "more" },
  { name: "whose list could not be read", members: null },
])("somebody $name is not put on the list a second time", async ({ members, cursor }) => {
  const deleteListItemRecord = vi.fn(async () => ({}));
  const getListsWithMembership = vi
    .fn()
    .mockResolvedValueOnce({ listsWithMembership: [makeEntry(makeList("Other"))], cursor: "2" })
    .mockResolvedValueOnce({ listsWithMembership: [makeEntry(MAKERS, makeAccount("jonas"))] });
  const { getList, createListItemRecord, onChange } = openMembers({
    members,
    ...(cursor && { cursor }),
    getListsWithMembership,
    deleteListItemRecord,
  });
  await userEvent.click(button("Add jonas"));
  await expect.element(button("Remove jonas")).toBeVisible();
  expect(getList).toHaveBeenCalledTimes(cursor ? 6 : 1);
  expect(createListItemRecord).not.toHaveBeenCalled();
  expect(onChange).not.toHaveBeenCalled();
  await userEvent.click(button("Remove jonas"));
  await expect.element(button("Add jonas")).toBeVisible();
  expect(deleteListItemRecord).toHaveBeenCalledExactlyOnceWith(itemUri("jonas"));
});

test("people are put once on a list so new that the app view does not know it", async () => {
  const notFound = async () => {
    throw new Error("List not found");
  };
  const createListItemRecord = vi.fn(async () => ({ uri: itemUri("new") }));
  const dataLayer = makeDataLayer({
    createListRecord: async () => ({ uri: MAKERS.uri, cid: "cid1" }),
    getList: notFound,
    getListsWithMembership: async () => ({ listsWithMembership: [] }),
    getFollows: async () => ({ subject: ME, follows: [makeAccount("jonas")] }),
    createListItemRecord,
  });
  dataLayer.dataStore.$currentUser.set(ME);
  const dialog = new ManageListMembersDialog();
  dialog.dataLayer = dataLayer;
  dialog.list = await dataLayer.mutations.createList({ ...MAKERS, currentUser: ME });
  document.body.append(dialog);
  dialog.open();
  await userEvent.click(button("Add jonas"));
  await expect.element(button("Remove jonas")).toBeVisible();
  expect(createListItemRecord).toHaveBeenCalledOnce();
});

test("a search finds people, says when it fails, and leaves nothing for the next one", async () => {
  const searchProfilesTypeahead = vi.fn(async (_query: string) => ({ actors: [makeAccount("wren")] }));
  const { dialog } = openMembers({ members: [], searchProfilesTypeahead });
  expect(document.activeElement).toBe(page.getByLabelText("Search for people").element());
  await userEvent.keyboard(" wr ");
  await expect.element(button("Add wren")).toBeVisible();
  expect(searchProfilesTypeahead).toHaveBeenLastCalledWith("wr", expect.objectContaining({ limit: 12 }));
  searchProfilesTypeahead.mockRejectedValueOnce(new Error("offline"));
  await userEvent.keyboard("e");
  await expect.element(page.getByText("We're having network issues, try again")).toBeVisible();
  await userEvent.click(button("Clear search"));
  await expect.element(page.getByText("Suggested")).toBeVisible();
  await userEvent.keyboard("wren");
  await expect.element(button("Add wren")).toBeVisible();
  dialog.remove();
  expect(dialog.dataLayer?.dataStore.$chatRecipientSearchResults.get()).toBeNull();
});
