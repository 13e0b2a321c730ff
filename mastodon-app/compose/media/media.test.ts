/*
 * Tests which files end up in a form, what the user is told about the others, and how types and
 * sizes are worked out. Before each test the storage is stubbed and filled with an account whose
 * server allows four files of the types in SUPPORTED; the code under test gets its limits from
 * there. The stubbed alert is shared by the tests, which read the messages from it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { saveAccount, setCurrentAccountID } from "../../core/storage/accounts.ts";
import { createAccount, stubStorage } from "../../core/storage/testStorage.ts";
import { ComposeForm } from "../form/ComposeForm.ts";
import { getMediaKind, isMimeTypeSupported, scaleToPixelLimit } from "./mediaTypes.ts";
import { attachFiles } from "./prepareMediaFiles.ts";

/**
 * The one ogg type is a video, which the cases about ogg further down depend on.
 */
const SUPPORTED = ["image/png", "image/jpeg", "video/ogg", "audio/mpeg"];
const alert = vi.fn();

beforeEach(async () => {
  const { localStorage } = stubStorage();
  // mockClear returns the mock itself, with the calls of the test before forgotten.
  vi.stubGlobal("alert", alert.mockClear());
  await saveAccount(createAccount("1", "a.example"));
  setCurrentAccountID("1", "a.example");
  const configuration = {
    statuses: { maxMediaAttachments: 4 },
    mediaAttachments: { supportedMimeTypes: SUPPORTED },
  };
  localStorage.setItem("instances", JSON.stringify({ "a.example": { configuration } }));
});

const file = (name: string, type = "image/png") => new File(["x"], name, { type });
const names = (form: ComposeForm) => form.state.mediaAttachments.map(({ fileName }) => fileName);

test("as many pasted files are attached as there is room for, and it says that the others are not", async () => {
  const form = new ComposeForm({});
  await attachFiles(form, [file("1"), file("2")]);
  expect(alert).not.toHaveBeenCalled();
  // Two places are left for three files, so "5" is dropped with one alert.
  await attachFiles(form, [file("3"), file("4"), file("5")]);
  expect(names(form)).toEqual(["1", "2", "3", "4"]);
  expect(alert).toHaveBeenCalledExactlyOnceWith("You can only attach up to 4 files.");
  // Without any room nothing is read, yet the user is told again.
  await attachFiles(form, [file("6")]);
  expect(names(form)).toHaveLength(4);
  expect(alert).toHaveBeenCalledTimes(2);
});

test("a file that can't be read is missed at once, not when the post is out", async () => {
  const form = new ComposeForm({});
  // The own property hides the method of the prototype for this file alone, so the other one is
  // read as usual.
  const broken = Object.assign(file("film"), { arrayBuffer: () => Promise.reject(new Error("NotReadable")) });
  await attachFiles(form, [file("1"), broken]);
  expect(names(form)).toEqual(["1"]);
  // The number is the count of attachments after the arrival plus one: "1" got in, so the missing
  // one is #2.
  expect(alert).toHaveBeenCalledExactlyOnceWith("Attachment #2 failed");
});

test("two handfuls that are read at the same time never make too many", async () => {
  const form = new ComposeForm({});
  const handful = [file("1"), file("2"), file("3")];
  // Both calls see an empty form and let all three files through. The limit holds because
  // appendAttachments cuts the list again on arrival: 3 + 3 becomes 4.
  await Promise.all([attachFiles(form, handful), attachFiles(form, handful)]);
  expect(names(form)).toHaveLength(4);
});

test("files that the server doesn't take are named, and the others attached", async () => {
  const form = new ComposeForm({});
  await attachFiles(form, [
    file("a.pdf", "application/pdf"),
    file("b.png"),
    file("c.zip", "application/zip"),
  ]);
  expect(names(form)).toEqual(["b.png"]);
  expect(alert).toHaveBeenCalledWith("Files a.pdf and c.zip are not supported.");
});

test.each([
  ["only the type of any file", ["application/octet-stream"]],
  ["no types", []],
  ["null for its types", null],
])("a server that names %s takes pictures", async (_name, supportedMimeTypes) => {
  const configuration = { mediaAttachments: { supportedMimeTypes } };
  localStorage.setItem("instances", JSON.stringify({ "b.example": { configuration } }));
  await saveAccount(createAccount("2", "b.example"));
  // The import below then gets fresh modules, which hold nothing remembered from the first server.
  vi.resetModules();
  setCurrentAccountID("2", "b.example");
  const { attachFiles: attach } = await import("./prepareMediaFiles.ts");
  const form = new ComposeForm({});
  await attach(form, [file("a.png")]);
  expect(names(form)).toEqual(["a.png"]);
  expect(alert).not.toHaveBeenCalled();
});

// "audio/ogg" stays audio because "audio/mpeg" shares its main type. No supported type begins with
// "application", so "application/ogg" is matched by its subtype to "video/ogg" and becomes a
// video.
test.each([
  ["image/png", true, "image"],
  ["audio/ogg", true, "audio"],
  ["application/ogg", true, "video"],
  ["application/pdf", false, "application"],
  ["gifv", false, "gifv"],
])("%s is taken: %s, as %s", (type, isSupported, kind) => {
  expect([isMimeTypeSupported(type, SUPPORTED), getMediaKind(type, SUPPORTED)]).toEqual([isSupported, kind]);
});

test("a picture that is too large learns its largest size", () => {
  // The factor is the root of 16,777,216 / 40,000,000, about 0.6476; both sides are rounded down
  // so that the result stays within the limit.
  expect(scaleToPixelLimit(40_000_000, 16_777_216, 8000, 5000)).toEqual({ width: 5181, height: 3238 });
});
