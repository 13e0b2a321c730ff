/*
 * Drives the profile and list dialogs in a real browser, through the clicks, typing and events
 * that a person or the platform would cause. A dialog is put into the page and opened, is given
 * its data where it edits something, and answers with a custom event whose detail holds the
 * entries and, for a save or creation, callbacks that the test calls in place of a server.
 * Emptying the body without closing the sheet stands for a phone ending the page, so whatever
 * comes back later was kept outside the element. That kept state and the toast mock are shared by
 * all tests, so both are cleared after each one.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import "../../styles/form-dialog.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { dropUnsentFile } from "../../core/utils.ts";
import type { ListView } from "../../core/wire.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { makeAccount } from "../../ui/testKit.ts";
import { CreateListDialog, type ListCreateDetail } from "../lists/create-list-dialog.ts";
import { EditListDetailsDialog, type ListSaveDetail } from "../lists/edit-list-details-dialog.ts";
import { EditProfileDialog, type ProfileSaveDetail } from "./edit-profile-dialog.ts";
import type { FormSheet } from "./form-sheet.ts";

/**
 * vi.mock is moved above the imports, so the function its factory uses has to be created up there
 * too; a plain constant would not be initialised yet.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

/**
 * A data URL loads without a network, and being an SVG it can be told from a framed picture, which
 * is a PNG.
 */
const PICTURE = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/%3E";
const PROFILE = makeAccount("me", { displayName: "Marta", description: "Counts birds", avatar: PICTURE });
const LIST = {
  $type: "app.bsky.graph.defs#listView",
  uri: "at://did:plc:me/app.bsky.graph.list/1",
  cid: "cid1",
  name: "Makers",
  description: "They make",
  avatar: PICTURE,
  purpose: "app.bsky.graph.defs#curatelist",
  creator: { $type: "app.bsky.actor.defs#profileView", did: "did:plc:me", handle: "me.example" },
  indexedAt: "2025-01-01T00:00:00Z",
} as ListView;

/**
 * Locators look the element up anew at each use, so they also find the fields of a sheet opened
 * later. Two sheets in the page at once would make them ambiguous, which is why tests wait for one
 * to go before opening the next.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByLabelText(name, { exact: true });

/** As the screens do it: the sheet goes when it has closed. */
function show<Sheet extends FormSheet>(sheet: Sheet, closingEvent: string): Sheet {
  // The sheet leaves the page through its closing event alone, so a test that waits for it to be
  // disconnected also proves that the event was sent.
  sheet.addEventListener(closingEvent, () => sheet.remove());
  document.body.append(sheet);
  sheet.open();
  return sheet;
}
function openProfileEditor(): EditProfileDialog {
  const sheet = show(new EditProfileDialog(), "edit-profile-closed");
  // The data comes after opening here. Tests that chain another setProfile hand over a second,
  // newer state to the same sheet, as when fresh data arrives.
  sheet.setProfile(PROFILE);
  return sheet;
}

/**
 * Call it before the click that causes the event: the listener is added at once, and an event sent
 * earlier would be missed, leaving the promise pending for good.
 */
function nextDetail<Detail>(sheet: FormSheet, type: string): Promise<Detail> {
  return new Promise((resolve) => {
    sheet.addEventListener(type, (event) => resolve((event as CustomEvent<Detail>).detail), { once: true });
  });
}

async function pickPicture(menu: string, file: File): Promise<void> {
  await userEvent.click(button(menu));
  // The platform's own window for files can't be used here; the field gets what it would bring.
  const clicked = vi.spyOn(HTMLInputElement.prototype, "click").mockReturnValue();
  // The menu entry is clicked by the browser's own input, which does not pass through the mocked
  // method. What the mock catches is the script's click() on the hidden file field.
  await userEvent.click(button("Upload from Files"));
  expect(clicked).toHaveBeenCalledOnce();
  clicked.mockRestore();
  const input = document.querySelector<HTMLInputElement>('input[type="file"]');
  // A FileList has no constructor; filling a DataTransfer is the way to get one that can be
  // assigned to the field.
  const transfer = new DataTransfer();
  transfer.items.add(file);
  if (input) input.files = transfer.files;
  // Setting files from a script fires no event, so the change that the form listens for has to be
  // sent by hand.
  input?.dispatchEvent(new Event("change", { bubbles: true }));
}

/** Nothing in it repeats, so it compresses badly. */
async function makePhoto(width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const pixels = new Uint32Array(width * height);
  // getRandomValues refuses more than 65,536 bytes a call, which is 16,384 pixels of 4 bytes. A
  // photo of 1800 by 1800 has 3,240,000 pixels and takes 198 calls; subarray cuts the last one
  // short at the end of the array.
  for (let start = 0; start < pixels.length; start += 16_384) {
    crypto.getRandomValues(pixels.subarray(start, start + 16_384));
  }
  // A second view of the same memory, not a copy: the pixels written as 32-bit numbers are now
  // read as red, green, blue and alpha bytes.
  const data = new Uint8ClampedArray(pixels.buffer);
  // Alpha is the fourth byte of a pixel, so the indexes are 3, 7, 11 and so on. Random alpha would
  // leave the photo partly transparent.
  for (let alpha = 3; alpha < data.length; alpha += 4) data[alpha] = 255;
  canvas.getContext("2d")?.putImageData(new ImageData(data, width, height), 0, 0);
  return new File([await canvas.convertToBlob()], "photo.png", { type: "image/png" });
}

beforeEach(async () => {
  // Wide enough to leave free space beside a sheet, which the clicks at x -20 need.
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  for (const dialog of document.querySelectorAll("dialog")) dialog.remove();
  document.body.replaceChildren();
  // Entries that were kept for the next page would otherwise be typed into the forms of the
  // following test.
  sessionStorage.clear();
  // The mock lives as long as the module, and tests count its calls exactly, so earlier calls have
  // to be dropped.
  showToast.mockClear();
});

test("what was typed when a phone ended the page is there again, until it is discarded", async () => {
  openProfileEditor();
  await userEvent.fill(field("Description"), "Counts terns");
  // The sheet goes without Cancel or Discard, so nothing tells it to forget what was typed.
  document.body.replaceChildren();
  openProfileEditor();
  await expect.element(field("Description")).toHaveValue("Counts terns");
  expect(showToast).toHaveBeenCalledExactlyOnceWith("What you had entered here is back", { style: "info" });
  await userEvent.click(button("Cancel"));
  await userEvent.click(button("Discard"));
  // Closing takes time. Opening the next sheet earlier would put two Description fields into the
  // page.
  await vi.waitFor(() => expect(document.querySelector("edit-profile-dialog")).toBeNull());
  openProfileEditor();
  await expect.element(field("Description")).toHaveValue(PROFILE.description);
});

test("a field that was left as it was shows what another device has written since the page ended", async () => {
  openProfileEditor();
  await userEvent.fill(field("Description"), "Counts terns");
  // Back at the text the field started with, keepText stores null instead of the text, so nothing
  // of this field is left to come back.
  await userEvent.fill(field("Description"), PROFILE.description!);
  await userEvent.fill(field("Display Name"), "Marta T.");
  document.body.replaceChildren();
  openProfileEditor().setProfile({ ...PROFILE, displayName: "M.", description: "Counts gulls" });
  await expect.element(field("Description")).toHaveValue("Counts gulls");
  // This field did differ from its start when the page ended, so what was typed wins over the
  // newer "M.".
  await expect.element(field("Display Name")).toHaveValue("Marta T.");
});

test("what was saved although the page ended before the answer doesn't come back over what is written elsewhere", async () => {
  openProfileEditor();
  await userEvent.fill(field("Description"), "Counts terns");
  document.body.replaceChildren();
  // The stored description now equals the kept one, which shows that the save arrived.
  // takeBackText then forgets the entry, and the third sheet has nothing to put over "Counts
  // gulls".
  openProfileEditor().setProfile({ ...PROFILE, description: "Counts terns" });
  document.body.replaceChildren();
  openProfileEditor().setProfile({ ...PROFILE, description: "Counts gulls" });
  await expect.element(field("Description")).toHaveValue("Counts gulls");
});

test("a new list that a phone has ended comes back as the kind it was", async () => {
  show(new CreateListDialog(), "create-list-closed");
  await userEvent.click(page.getByText("Moderation list"));
  await userEvent.fill(field("List Name"), "Spam");
  document.body.replaceChildren();
  show(new CreateListDialog(), "create-list-closed");
  await expect.element(field("List Name")).toHaveValue("Spam");
  // The chosen kind has to come back with the name, or the list would silently be created as a
  // user list, the kind a fresh form starts with.
  await expect.element(page.getByLabelText("Moderation list")).toBeChecked();
  await userEvent.click(button("Cancel"));
  await userEvent.click(button("Discard"));
  await vi.waitFor(() => expect(document.querySelector("create-list-dialog")).toBeNull());
  show(new CreateListDialog(), "create-list-closed");
  await expect.element(page.getByLabelText("User list")).toBeChecked();
});

test("a list whose page ended before the answer came is asked for as the same one, under another name as another", async () => {
  const create = async (name: string) => {
    const sheet = show(new CreateListDialog(), "create-list-closed");
    await userEvent.fill(field("List Name"), name);
    const created = nextDetail<ListCreateDetail>(sheet, "list-create");
    await userEvent.click(button("Create"));
    const { rkey } = (await created).listData;
    // Neither callback has been called, so for the form the outcome of this request is still open
    // when the page ends.
    document.body.replaceChildren();
    return rkey;
  };
  const rkey = await create("Spam");
  // With the same record key a repeated request means the same list, even if the first one had
  // reached the server. Another name means another list and needs a key of its own.
  expect(await create("Spam")).toBe(rkey);
  expect(await create("Birds")).not.toBe(rkey);
});

test("until the newest has come a form shows what is known at its full size, and takes nothing", async () => {
  const sheet = new EditProfileDialog();
  sheet.setProfile(PROFILE, { isNewest: false });
  show(sheet, "edit-profile-closed");
  const description = sheet.querySelector<HTMLTextAreaElement>("#edit-profile-description")!;
  // Measured while the fields are still locked, to show below that the sheet doesn't jump when the
  // newest data arrives.
  const { offsetHeight } = sheet.dialog;
  description.focus();
  // focus() does nothing on a field that can't be focused, so the active element tells whether the
  // form takes input yet.
  expect([description.value, document.activeElement === description]).toEqual([PROFILE.description, false]);
  sheet.setProfile({ ...PROFILE, description: "Counts terns" });
  description.focus();
  expect([description.value, document.activeElement === description]).toEqual(["Counts terns", true]);
  expect(sheet.dialog.offsetHeight).toBe(offsetHeight);
});

test("however often Escape is pressed, what was typed stays until it is discarded", async () => {
  const sheet = openProfileEditor();
  await userEvent.fill(field("Display Name"), "Marta of the sea");
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard changes?")).toBeVisible();
  // This Escape answers the question, not the sheet: the question goes and the form stays as it
  // was.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard changes?")).not.toBeInTheDocument();
  // Now the platform closes the dialog by itself.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard changes?")).toBeVisible();
  await expect.element(field("Display Name")).toHaveValue("Marta of the sea");
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard changes?")).not.toBeInTheDocument();
  // Even after the platform's own closing the dialog has to be open again, with the text still in
  // it.
  expect(sheet.dialog.open).toBe(true);
  await userEvent.click(button("Cancel"));
  await userEvent.click(button("Discard"));
  await vi.waitFor(() => expect(sheet.isConnected).toBe(false));
});

test("without a change a click beside the sheet closes it, and one between its fields does not", async () => {
  const sheet = openProfileEditor();
  const { left, top } = sheet.dialog.getBoundingClientRect();
  // Five pixels inside the corner no field is hit, so the target is the dialog itself, just as for
  // a click on the backdrop. The position is what tells the two apart.
  const between = { clientX: left + 5, clientY: top + 5, bubbles: true };
  sheet.dialog.dispatchEvent(new PointerEvent("pointerdown", between));
  sheet.dialog.dispatchEvent(new MouseEvent("click", between));
  // A closing sheet stays in the page for a while, so being connected would prove nothing here;
  // the closing mark is checked instead.
  expect(sheet.dialog.dataset.closing).toBeUndefined();
  await userEvent.click(sheet.dialog, { position: { x: -20, y: 50 } });
  await vi.waitFor(() => expect(sheet.isConnected).toBe(false));
});

test("a framed photo reaches the opener as small as servers want it, and a refusal keeps everything", async () => {
  const sheet = openProfileEditor();
  // Random pixels at this size, about 13 MB raw, make sure that the picture really has to be
  // compressed to fit the limit.
  await pickPicture("Change avatar", await makePhoto(1800, 1800));
  await vi.waitFor(() => expect(sheet.querySelector("image-cropper")?.getAttribute("shape")).toBe("circle"));
  // Beside the picture nothing happens, and Escape leads back to the form.
  await userEvent.click(sheet.dialog, { position: { x: -20, y: 50 } });
  // Click and check are repeated together until the cropper is gone, as a single click need not be
  // enough.
  await vi.waitFor(async () => {
    await userEvent.click(button("Apply"));
    expect(sheet.querySelector("image-cropper")).toBeNull();
  });
  await userEvent.fill(field("Description"), "Counts terns");
  const first = nextDetail<ProfileSaveDetail>(sheet, "profile-save");
  await userEvent.click(button("Save"));
  const { profileUpdates, errorCallback } = await first;
  // The bytes of the photo can't be foretold, so the blob is checked by type and size and the rest
  // exactly. The display name was not touched and is therefore absent.
  const { avatarBlob, ...others } = profileUpdates;
  expect(avatarBlob?.type).toBe("image/jpeg");
  expect(avatarBlob?.size).toBeLessThanOrEqual(1_000_000);
  expect(others).toEqual({
    description: "Counts terns",
    bannerBlob: null,
    removeAvatar: false,
    removeBanner: false,
  });
  await expect.element(button("Save")).toBeDisabled();

  // A refusal for too many requests gets advice of its own, while an error of unknown kind gets
  // the general message. Neither may cost the person what was entered.
  errorCallback(createRefusal(429));
  await expect.element(page.getByText("Try again in a few minutes.")).toBeVisible();
  errorCallback(new Error("offline"));
  await expect.element(page.getByText("Failed to save profile. Please try again.")).toBeVisible();
  await expect.element(field("Description")).toHaveValue("Counts terns");
  // Save was disabled during the request and could not hold the focus, so it has to get it back
  // for keyboard users.
  expect(document.activeElement).toBe(button("Save").element());
  const second = nextDetail<ProfileSaveDetail>(sheet, "profile-save");
  await userEvent.click(button("Save"));
  (await second).successCallback();
  await vi.waitFor(() => expect(sheet.isConnected).toBe(false));
});

test("a save that fails after the sheet was closed says so", async () => {
  const sheet = openProfileEditor();
  await userEvent.fill(field("Display Name"), "");
  const saved = nextDetail<ProfileSaveDetail>(sheet, "profile-save");
  await userEvent.click(button("Save"));
  const { profileUpdates, errorCallback } = await saved;
  // An emptied name is a change and is handed over as an empty string; leaving it out would mean
  // that it stays as it was.
  expect(profileUpdates.displayName).toBe("");
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(sheet.isConnected).toBe(false));
  // The form is gone and can't show the message itself, so a toast has to.
  errorCallback(new Error("offline"));
  expect(showToast).toHaveBeenCalledExactlyOnceWith("Failed to save profile. Please try again.", {
    style: "error",
  });
});

test("a new picture is there again when a phone has ended the page, or asked for where the device has lost it", async () => {
  openProfileEditor();
  await pickPicture("Change avatar", await makePhoto(40, 40));
  await userEvent.click(button("Apply"));
  // The kept entry is JSON inside the JSON made here, so the quote after the path is escaped; the
  // pattern stops at the backslash or the quote.
  const findPath = () => /unsent-file[^"\\]+/.exec(JSON.stringify(sessionStorage))?.[0];
  // keepPicture first stores an entry without a path and adds the path once the file is written.
  // Ending the page before that would lose the picture.
  const path = await vi.waitUntil(findPath);
  document.body.replaceChildren();
  const next = openProfileEditor();
  await expect
    .element(page.getByAltText("Avatar preview"))
    .toHaveAttribute("src", expect.stringContaining("data:image/png"));
  const saved = nextDetail<ProfileSaveDetail>(next, "profile-save");
  await userEvent.click(button("Save"));
  expect((await saved).profileUpdates).toMatchObject({ avatarBlob: expect.any(Blob), removeAvatar: false });

  document.body.replaceChildren();
  // The entry stays but its file is gone. takeBackPicture then has no framed picture and no
  // removal, so hasChanged is false and the result is "lost", which makes the form ask again.
  await dropUnsentFile(path);
  openProfileEditor();
  await expect.element(page.getByText("Please choose your avatar again.")).toBeVisible();
});

test("a removed picture is removed, and a new one takes that back", async () => {
  const sheet = new EditListDetailsDialog();
  show(sheet, "edit-list-details-closed");
  // The screens may hand over the list before or after the sheet stands in the page.
  sheet.setList(LIST);
  await expect.element(field("List Name")).toHaveValue("Makers");
  await expect.element(button("Save")).toBeDisabled();
  await userEvent.click(button("Change avatar"));
  await userEvent.click(button("Remove Avatar"));
  const removal = nextDetail<ListSaveDetail>(sheet, "list-save");
  await userEvent.click(button("Save"));
  const { listUpdates, errorCallback } = await removal;
  expect(listUpdates).toEqual({
    avatarBlob: null,
    removeAvatar: true,
  });
  // The removal survives the failed save, so the new picture has to replace it rather than join
  // it.
  errorCallback(new Error("offline"));

  await pickPicture("Change avatar", await makePhoto(40, 40));
  await vi.waitFor(async () => {
    await userEvent.click(button("Apply"));
    expect(sheet.querySelector("image-cropper")).toBeNull();
  });
  const renewal = nextDetail<ListSaveDetail>(sheet, "list-save");
  await userEvent.click(button("Save"));
  expect((await renewal).listUpdates).toMatchObject({ avatarBlob: expect.any(Blob), removeAvatar: false });
});

test("a new list has a kind and a name of some letters, and one too long for the servers is told apart", async () => {
  const sheet = show(new CreateListDialog(), "create-list-closed");
  expect(document.activeElement).toBe(field("List Name").element());
  // The keys go to the focused name field. Blanks alone don't count as a name.
  await userEvent.keyboard("   ");
  await expect.element(button("Create")).toBeDisabled();
  // Only 23 characters, but the 22 after the blank take 3 bytes each in UTF-8. That makes 67
  // bytes, more than the 64 a list name may have, so the form lets it pass and the refusal has to
  // be explained afterwards.
  await userEvent.fill(field("List Name"), " 海辺で暮らす人たちと、その友だちの集まりです");
  await userEvent.click(page.getByText("Moderation list"));
  const created = nextDetail<ListCreateDetail>(sheet, "list-create");
  await userEvent.click(button("Create"));
  const { listData, errorCallback } = await created;
  expect(listData).toEqual({
    rkey: expect.any(String),
    purpose: "app.bsky.graph.defs#modlist",
    name: " 海辺で暮らす人たちと、その友だちの集まりです",
    description: "",
    avatarBlob: null,
  });
  errorCallback(new Error("InvalidRequest"));
  await expect.element(page.getByText("List name is too long. Please shorten it.")).toBeVisible();
  // Each family is several code points joined into one visible character. A counter that shows 301
  // therefore counts what people see, not the 8 UTF-16 units that each one takes.
  await userEvent.fill(field("Description"), "👩‍👩‍👧".repeat(301));
  await expect.element(page.getByText("301/300")).toHaveClass("overflow");
  await expect.element(button("Create")).toBeDisabled();
  await userEvent.fill(field("List Name"), "Families");
  // 121 visible characters are well below 300, but at 25 bytes each they make 3,025 bytes, over
  // the 3,000 allowed. The name is short by now, so the message has to name the description.
  await userEvent.fill(field("Description"), "👨‍👩‍👧‍👦".repeat(121));
  const second = nextDetail<ListCreateDetail>(sheet, "list-create");
  await userEvent.click(button("Create"));
  (await second).errorCallback(new Error("InvalidRequest"));
  await expect.element(page.getByText("Description is too long. Please shorten it.")).toBeVisible();
});

test("only what was changed is handed over, and the page is held while it isn't saved", async () => {
  // dispatchEvent returns false when a listener prevented the default, which for this event is how
  // a page asks to be held. The event must be cancelable for that to show.
  const leave = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const sheet = openProfileEditor();
  expect(leave()).toBe(true);
  await userEvent.fill(field("Description"), "Counts ships");
  expect(leave()).toBe(false);
  const saving = nextDetail<ProfileSaveDetail>(sheet, "profile-save");
  await userEvent.click(button("Save"));
  const { profileUpdates, successCallback } = await saving;
  expect(profileUpdates).toEqual({
    description: "Counts ships",
    avatarBlob: null,
    bannerBlob: null,
    removeAvatar: false,
    removeBanner: false,
  });
  successCallback();
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
  // After the save there is nothing left to lose, so leaving must no longer be held up.
  expect(leave()).toBe(true);
});
