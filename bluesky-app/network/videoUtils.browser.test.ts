/*
 * Tries readVideoMetadata on files built in memory, which needs a browser whose video element
 * really loads media. recordingOf puts a WAV header before silent samples, so a clip's length is
 * exact and the tests can stand on both sides of the limit of 180 seconds.
 */
import { expect, test } from "vitest";
import { readVideoMetadata } from "./videoUtils.ts";

const SAMPLE_RATE = 3000;

/** Silence of a known length; the browser's video element reads it like any recording. */
function recordingOf(seconds: number): File {
  // One byte is one sample, and 128 is the middle of unsigned 8-bit audio. 180 s make 540,000
  // bytes.
  const samples = new Uint8Array(SAMPLE_RATE * seconds).fill(128);
  const header = new DataView(new ArrayBuffer(44));
  const text = (at: number, value: string) => {
    for (const [index, letter] of [...value].entries()) header.setUint8(at + index, letter.charCodeAt(0));
  };
  text(0, "RIFF");
  // RIFF leaves the first 8 bytes out of its size: 44 - 8 = 36. Its numbers are little-endian,
  // hence true.
  header.setUint32(4, 36 + samples.length, true);
  text(8, "WAVEfmt ");
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, SAMPLE_RATE, true);
  header.setUint32(28, SAMPLE_RATE, true);
  header.setUint16(32, 1, true);
  header.setUint16(34, 8, true);
  text(36, "data");
  header.setUint32(40, samples.length, true);
  return new File([header.buffer, samples], "clip.wav", { type: "audio/wav" });
}

test("180 s pass, and a file without a picture has no aspect ratio", async () => {
  const metadata = await readVideoMetadata(recordingOf(180));
  expect(metadata).toEqual({ duration: 180, width: 0, height: 0, aspectRatio: null });
});

test("181 s are too long", async () => {
  await expect(readVideoMetadata(recordingOf(181))).rejects.toMatchObject({
    code: "TOO_LONG",
    message: "Video is too long. Maximum duration is 180 seconds.",
  });
});

test("a file that is no video is refused", async () => {
  const file = new File(["not a video"], "clip.mp4", { type: "video/mp4" });
  await expect(readVideoMetadata(file)).rejects.toMatchObject({ code: "UNREADABLE" });
});
