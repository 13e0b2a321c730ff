import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { DraftPost, DraftView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { getDraftDeviceId } from "../../dataLayer/posting/drafts.ts";
import { createOutage } from "../../dataLayer/requests/fixture.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { DraftsDialog } from "./drafts-dialog.ts";

const image = (path: string) => ({ $type: "app.bsky.draft.defs#draftEmbedImage", localRef: { path } });
const makeDraft = (id: string, posts: object[], deviceId = getDraftDeviceId()): DraftView => ({
  id,
  draft: { deviceId, posts: posts as DraftPost[] },
  createdAt: "2026-01-01T00:00:00Z",
  updatedAt: "2026-01-01T00:00:00Z",
});

let dialog: DraftsDialog;
function open(dataLayer: DataLayer): void {
  dialog = Object.assign(new DraftsDialog(), { dataLayer });
  document.body.append(dialog);
  dialog.open();
}
const tags = () =>
  [...dialog.querySelectorAll(".draft")].map((draft) =>
    [...draft.querySelectorAll(".draft-tag")].map((tag) => tag.textContent),
  );

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  for (const element of document.querySelectorAll("drafts-dialog, dialog")) element.remove();
});

test("each draft says what belongs to it and what isn't here", async () => {
  const withImage = { text: "Words", embedGallery: { items: [image("image:1")] } };
  const quote = { embedRecords: [{ record: { uri: "at://a/b/c", cid: "c" } }] };
  const drafts = [
    makeDraft("1", [withImage], "other device"),
    makeDraft("2", [withImage, quote, {}]),
    makeDraft("3", [{}, {}]),
    makeDraft("4", []),
  ];
  const dataLayer = makeDataLayer({ getDrafts: async () => ({ drafts }) });
  open(dataLayer);
  await expect.element(page.getByText("1 more post")).toBeVisible();
  expect(tags()[0], "before the image was looked for").toEqual([]);
  dataLayer.draftMediaStore.$media.set({ "image:1": null });
  await expect.element(page.getByText("Missing media")).toBeVisible();
  expect(tags()).toEqual([
    ["Media stored on another device"],
    ["Missing media", "Quote post", "2 more posts"],
    ["1 more post"],
    [],
  ]);
  expect(dialog.querySelector(".draft-media")).toBeNull();
});

test("what a lost network held back comes by itself; drafts that are shown stay", async () => {
  const lose = (): never => {
    throw createOutage();
  };
  const pages: Record<string, object> = {
    "": { drafts: [makeDraft("1", [{ text: "One" }])], cursor: "2" },
    "2": { drafts: [makeDraft("2", [{ text: "Two" }])] },
  };
  let isOnline = false;
  const getDrafts = vi.fn(async ({ cursor }: { cursor: string }) => (isOnline ? pages[cursor] : lose()));
  open(makeDataLayer({ getDrafts }));
  await expect.element(page.getByText("Failed to load drafts")).toBeVisible();
  isOnline = true;
  getDrafts.mockImplementationOnce(async () => pages[""]).mockImplementationOnce(lose);
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("One")).toBeVisible();
  await expect.element(page.getByText("Failed to load drafts")).toBeVisible();
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("Two")).toBeVisible();
  await expect.element(page.getByText("One")).toBeVisible();
  await expect.element(page.getByText("Failed to load drafts")).not.toBeInTheDocument();
});

test("a list that can't be loaded says so; one that is there is shown at once, and brought up to date", async () => {
  const getDrafts = vi.fn(async () => ({ drafts: [makeDraft("1", [{ text: "One" }])] }));
  const dataLayer = makeDataLayer({ getDrafts });
  getDrafts.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  open(dataLayer);
  await expect.element(page.getByText("Failed to load drafts")).toBeVisible();
  dialog.remove();
  open(dataLayer);
  await expect.element(page.getByText("One")).toBeVisible();
  dialog.remove();
  const answer = Promise.withResolvers<{ drafts: DraftView[] }>();
  getDrafts.mockReturnValueOnce(answer.promise);
  open(dataLayer);
  await expect.element(page.getByText("One")).toBeVisible();
  answer.resolve({ drafts: [] });
  await expect.element(page.getByText("No drafts yet")).toBeVisible();
});

test("a draft that the server keeps stays in the list, and a deleted one stays away", async () => {
  const deleteDraft = vi.fn().mockRejectedValueOnce(new Error("no")).mockResolvedValue(undefined);
  const getDrafts = async () => ({ drafts: [makeDraft("1", [{ text: "One" }])] });
  const dataLayer = makeDataLayer({ getDrafts, deleteDraft });
  open(dataLayer);
  const deleted = vi.fn();
  dialog.addEventListener("draft-deleted", deleted);
  dialog.addEventListener("draft-selected", () => expect.fail("deleting restored the draft"));
  for (const stays of [true, false]) {
    await userEvent.click(page.getByRole("button", { name: "Delete draft" }));
    await userEvent.click(page.getByRole("button", { name: "Delete", exact: true }));
    await vi.waitFor(() => expect(document.querySelector(".confirm-modal")).toBeNull());
    await vi.waitFor(() =>
      expect([dialog.querySelectorAll(".draft").length, deleted.mock.calls.length]).toEqual(
        stays ? [1, 0] : [0, 1],
      ),
    );
  }
  // An answer from before the deletion.
  await dataLayer.requests.loadDrafts({ reload: true });
  await expect.element(page.getByText("No drafts yet")).toBeVisible();
});
