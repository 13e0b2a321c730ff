/*
 * Checks how lengths are written, which kind a file gets when its type is unknown, and when a
 * description counts as long.
 */
import { expect, test } from "vitest";
import { type Attachment, formatDuration, getMediaKind, isLongDescription } from "./mediaKind.ts";

const file = (more: Partial<Attachment>) => ({ id: "1", type: "unknown", ...more }) as Attachment;

// Seconds are rounded before they are split, so 59.7 becomes 60 and reads "1:00", never "0:60".
test.each([
  [0, undefined],
  [5, "0:05"],
  [59.7, "1:00"],
  [61, "1:01"],
  [3599.6, "1:00:00"],
  [3725.2, "1:02:05"],
])("%d seconds read %s", (seconds, text) => {
  expect(formatDuration(seconds)).toBe(text);
});

// The film with a picture as its preview passes false for isPreview; otherwise the .png name would
// be the one looked at, and without a previewUrl the answer would be undefined.
test.each([
  ["a film by its name", file({ remoteUrl: "https://a.example/x.MOV" }), "video"],
  ["a sound by its name", file({ remoteUrl: "https://a.example/x.M4B" }), "audio"],
  [
    "a document with a preview",
    file({ remoteUrl: "https://a.example/x.pdf", previewUrl: "https://a.example/x.png" }),
    "image",
  ],
  [
    "a film whose preview is a picture",
    file({ remoteUrl: "https://a.example/x.mp4", previewRemoteUrl: "https://a.example/x.png" }),
    "video",
    false,
  ],
  ["a document without one", file({ remoteUrl: "https://a.example/x.pdf" }), undefined],
])("knows %s", (_what, media, kind, isPreview = true) => {
  expect(getMediaKind(media, isPreview)).toBe(kind);
});

test("two line breaks make a description long", () => {
  expect([
    isLongDescription("a\nb"),
    isLongDescription("a\nb\nc"),
    isLongDescription("a".repeat(141)),
  ]).toEqual([false, true, true]);
});
