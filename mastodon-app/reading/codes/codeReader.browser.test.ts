/*
 * Draws a QR code onto a canvas, films that canvas as a video stream and checks that the reader
 * made by createCodeReader finds its text. The platform's detector is replaced by one that lists
 * no formats, so the bundled decoder must do the work.
 */
import encodeQR from "qr";
import { afterEach, expect, it, vi } from "vitest";
// Here, so that it has come before the test begins
import "qr/dom.js";
import { CameraStream } from "./camera.ts";
import { createCodeReader } from "./codeReader.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  document.body.replaceChildren();
});

/** A video that shows a code */
async function film(text: string): Promise<CameraStream> {
  const canvas = document.createElement("canvas");
  // The raw form is rows of booleans, here with four light modules around the code.
  const matrix = encodeQR(text, "raw", { border: 4 });
  const scale = 10;
  canvas.width = canvas.height = matrix.length * scale;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No canvas");
  for (const [y, row] of matrix.entries()) {
    for (const [x, isDark] of row.entries()) {
      context.fillStyle = isDark ? "black" : "white";
      context.fillRect(x * scale, y * scale, scale, scale);
    }
  }
  const video = document.createElement("video");
  document.body.append(video);
  const camera = new CameraStream(canvas.captureStream(10), video);
  await video.play();
  return camera;
}

it("reads a code also where the platform's detector knows none", async () => {
  class Detector {
    static getSupportedFormats = async () => [];
    detect = () => Promise.reject(new DOMException("No service", "NotSupportedError"));
  }
  // Must come before createCodeReader, which looks the global up when it is called.
  vi.stubGlobal("BarcodeDetector", Detector);
  const camera = await film("https://a.example/@ann");
  const reader = await createCodeReader({ video: document.createElement("video"), overlay: null });
  // A frame may still be without a size or fail, so both count as not yet.
  await expect.poll(() => reader.read(camera).catch(() => "")).toBe("https://a.example/@ann");
  reader.stop();
  camera.stop();
});
