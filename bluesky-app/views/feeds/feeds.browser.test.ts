/*
 * Runs the pinned feeds screen in a real browser against a small fake server and edits it by mouse
 * and keyboard. The opening helper pins four items, one of which fails to load, and returns a
 * reader for what the server has stored. The tests compare that stored order with the titles on
 * the page, since the two differ on purpose. The stylesheets are loaded because dragging depends
 * on where the rows really lie. Screen and toast mock are shared by the tests and tidied after
 * each one.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/profile.css";
import "../../styles/views-misc.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PreferenceRecord } from "../../core/wire.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { frames, makeAccount } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { feedsView } from "./feeds.view.ts";

/**
 * vi.mock is lifted above the imports, so the mock it hands out must be created through vi.hoisted
 * to exist by then.
 */
const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const feed = (name: string) => `at://did:plc:maker/app.bsky.feed.generator/${name}`;
const missingList = "at://did:plc:maker/app.bsky.graph.list/missing";
let screen: ShownScreen | undefined;
beforeEach(() => {
  // Keeps the console quiet about the failures these tests provoke; restoreAllMocks brings the
  // real method back.
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  // The screen is hidden before its elements go. The optional call covers a first test that failed
  // before any screen was open.
  screen?.hide();
  document.body.replaceChildren();
  vi.restoreAllMocks();
  // One mock serves the whole file, so calls left from one test would satisfy the toast check of
  // the next.
  showToast.mockClear();
});

/** Pins the timeline, two feeds and a list that can't be loaded. */
async function openFeeds({ refuse = false } = {}) {
  const pins = [
    { type: "timeline", value: "following" },
    { type: "feed", value: feed("birds") },
    { type: "list", value: missingList },
    { type: "feed", value: feed("cats") },
  ];
  const saved: PreferenceRecord = {
    $type: "app.bsky.actor.defs#savedFeedsPrefV2",
    items: pins.map((pin) => ({ ...pin, id: pin.value, pinned: true })),
  };
  // Plays the server's memory: getPreferences reads it and updatePreferences replaces it.
  let stored: PreferenceRecord[] = [saved];
  const updatePreferences = vi.fn(async (records: PreferenceRecord[]) => {
    // Thrown before the assignment, so a refused save leaves the stored records as they were.
    if (refuse) throw new Error("refused");
    stored = records;
  });
  screen = await openScreen(feedsView, {
    api: {
      // A copy, so that changes made to the answer on the page cannot reach the stored records
      // without a save.
      getPreferences: async () => structuredClone(stored),
      updatePreferences,
      getList: async () => {
        throw createRefusal(502, { error: "UpstreamFailure" });
      },
      // The display name is the last part of the address, so the feed ending in /birds is titled
      // "birds".
      getFeedGenerators: async (uris: string[]) =>
        uris.map((uri) => ({
          uri,
          displayName: uri.slice(uri.lastIndexOf("/") + 1),
          creator: makeAccount("maker"),
        })),
    },
  });
  // The button is enabled once two items have loaded, which makes this the signal that the screen
  // is ready.
  await expect.element(button("Edit feeds")).toBeEnabled();
  // Reads the order last saved, not the one on the page, and therefore also sees the list that has
  // no row.
  const readPinned = () =>
    (stored[0] as typeof saved & { items: { value: string; pinned: boolean }[] }).items
      .filter(({ pinned }) => pinned)
      .map(({ value }) => value);
  return { ...screen, readPinned, updatePreferences };
}
const button = (name: string) => page.getByRole("button", { name, exact: true });
const titles = () =>
  [...document.querySelectorAll(".feeds-list-item-title")].map((title) => title.textContent).join(" ");

test("feeds are dragged to another place; a list that could not be loaded stays pinned", async () => {
  const { readPinned, updatePreferences } = await openFeeds();
  // Four items are pinned but three have rows, as the list request was answered with 502.
  expect(titles()).toBe("Following birds cats");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Error loading feeds");
  await userEvent.click(button("Edit feeds"));
  const handles = button("Drag to reorder");
  // Two pixels below the top edge of the first row, so that the drop lands before it and not after
  // it.
  await userEvent.dragAndDrop(handles.nth(2), handles.nth(0), { targetPosition: { x: 10, y: 2 } });
  await vi.waitFor(() => expect(titles()).toBe("cats Following birds"));
  // By keyboard, and back again: nothing is left to save.
  handles.nth(0).element().focus();
  // The handle in the first row belongs to "cats". The second key press moves "cats" again only if
  // the focus has travelled with its row.
  await userEvent.keyboard("{ArrowDown}");
  await vi.waitFor(() => expect(titles()).toBe("Following cats birds"));
  await userEvent.keyboard("{ArrowDown}");
  await vi.waitFor(() => expect(titles()).toBe("Following birds cats"));
  await userEvent.click(button("Save"));
  await expect.element(button("Edit feeds")).toBeVisible();
  // The rows are back in their first order, so saving ends the editing without a request.
  expect(updatePreferences).not.toHaveBeenCalled();

  await userEvent.click(button("Edit feeds"));
  handles.nth(2).element().focus();
  await userEvent.keyboard("{ArrowUp}");
  await vi.waitFor(() => expect(titles()).toBe("Following cats birds"));
  await userEvent.click(button("Save"));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith("Feeds updated!"));
  // The list stood third among the pins. After the move it comes behind the three visible feeds,
  // but it is still pinned.
  expect(readPinned()).toEqual(["following", feed("cats"), feed("birds"), missingList]);
});

test("one feed always stays, and leaving gives up what was not saved", async () => {
  const { hide, show } = await openFeeds();
  await userEvent.click(button("Edit feeds"));
  // The first click removes "Following"; "birds" then becomes the first row, so the same position
  // is clicked again and "cats" remains.
  await userEvent.click(button("Unpin").nth(0));
  await userEvent.click(button("Unpin").nth(0));
  await vi.waitFor(() => expect(titles()).toBe("cats"));
  expect(button("Unpin").query()).toBeNull();
  hide();
  // A restored page asks for nothing new, so the three titles must come from dropping the draft.
  show("restore");
  await frames(2);
  expect(titles()).toBe("Following birds cats");
  await expect.element(button("Edit feeds")).toBeVisible();
});

test("a refused change can be saved again", async () => {
  await openFeeds({ refuse: true });
  await userEvent.click(button("Edit feeds"));
  await userEvent.click(button("Unpin").nth(1));
  await userEvent.click(button("Save"));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith("Couldn't save changes", { style: "error" }));
  // After a refusal the screen stays in editing mode with the draft intact: "birds" is still gone
  // and Save can be pressed again.
  await expect.element(button("Save")).toBeEnabled();
  expect(titles()).toBe("Following cats");
});
