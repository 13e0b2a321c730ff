/*
 * Tests the search for quality and size without a real canvas. A subclass replaces loading and
 * drawing, and each encoding gets a length computed from its width and quality, so the order of
 * the tries can be compared exactly.
 */
import { expect, test } from "vitest";
import { ImageCompressor } from "./imageCompressor.ts";

/** A compressor whose encodings have the size that `sizeOf` gives; `tried` lists what it encoded. */
function setUp(width: number, height: number, sizeOf: (width: number, quality: number) => number) {
  const tried: string[] = [];
  class PlainCompressor extends ImageCompressor {
    override async loadImageFromDataUrl() {
      return { width, height } as HTMLImageElement;
    }
    override renderImageToCanvas(size: { width: number; height: number }) {
      const toDataURL = (_type: string, quality: number) => {
        const percent = Math.round(quality * 100);
        tried.push(`${size.width}x${size.height} ${percent}`);
        // Base64 needs four characters for three bytes, so this payload decodes to the size asked
        // for.
        return `data:image/jpeg;base64,${"A".repeat(Math.ceil((sizeOf(size.width, percent) * 4) / 3))}`;
      };
      return { width: size.width, height: size.height, toDataURL } as unknown as HTMLCanvasElement;
    }
  }
  return { compressor: new PlainCompressor(), tried };
}

test("an image that fits is encoded in the best quality", async () => {
  const { compressor, tried } = setUp(100, 50, () => 4000);
  const { blob, ...size } = await compressor.compressImage("");
  expect(size).toEqual({ width: 100, height: 50 });
  expect([blob.type, blob.size]).toEqual(["image/jpeg", 4000]);
  expect(tried.at(-1)).toBe("100x50 100");
});

test("a photo is shrunk until a decent quality fits", async () => {
  // Both sizes divide by three, so their payloads have whole lengths, just below and just above
  // the limit of 2,000,000.
  const { compressor, tried } = setUp(5000, 2500, (width, quality) =>
    width <= 2560 && quality <= 60 ? 1_999_998 : 2_000_004,
  );
  expect(await compressor.compressImage("")).toMatchObject({ width: 2560, height: 1280 });
  // At 4000 and 3200 pixels 51 and 26 fail, and the next guess, 13, is unusable. At 2560, 51 fits,
  // 76 and 64 don't, 58 fits, 61 doesn't, and 60 closes the gap.
  expect(tried).toEqual([
    ...["4000x2000 51", "4000x2000 26", "3200x1600 51", "3200x1600 26"],
    ...[51, 76, 64, 58, 61, 60].map((quality) => `2560x1280 ${quality}`),
  ]);
});

test("a smaller limit holds where the caller names one", async () => {
  const { compressor } = setUp(100, 50, (_width, quality) => quality * 18_000);
  expect((await compressor.compressImage("")).blob.size).toBe(1_800_000);
  // Quality 55 gives 990,000 bytes, while 56 would give 1,008,000.
  expect((await compressor.compressImage("", 1_000_000)).blob.size).toBe(990_000);
});

// Four sizes with two tries each make eight encodings; an empty one ends the search at once.
test.each([
  ["never fits", 3_000_000, 8],
  ["is too large for the device's canvas", 0, 1],
])("an image that %s fails", async (_case, size, encodings) => {
  const { compressor, tried } = setUp(5000, 5000, () => size);
  await expect(compressor.compressImage("")).rejects.toThrow("Unable to compress image");
  expect(tried).toHaveLength(encodings);
});
