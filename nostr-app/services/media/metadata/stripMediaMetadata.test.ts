/*
 * Builds small pictures with sharp, plants telltale texts in them and checks that
 * stripMediaMetadata removes these while pixels, colour profile and orientation stay. Each entry
 * of the table pairs an encoder with a function that adds format-specific blocks, put together by
 * the segment and chunk helpers. The main test runs every entry through several orientations and
 * reads the result back with sharp. Smaller tests cover a wrong media type, the place of the
 * orientation in a PNG, and damaged input.
 */
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { insertBytes, toLetters, toView } from "./byteRanges.ts";
import { stripMediaMetadata } from "./stripMediaMetadata.ts";
import { crc32 } from "./stripPngMetadata.ts";

const SECRETS = ["Lantern 3000", "Harbour wall", "signed-by-camera", "second-picture"];
const XMP = "<x:xmpmeta>Harbour wall</x:xmpmeta>";

/** A picture whose corners differ, as a camera would save it. */
async function takePicture(write: (picture: Sharp) => Sharp, orientation: number): Promise<Uint8Array> {
  // The formula gives neighbouring bytes different values: 0, 97, 194, then 21. A turned or
  // shifted picture would therefore not compare equal.
  const [width, height] = [24, 16];
  const pixels = Buffer.from(
    Array.from({ length: width * height * 3 }, (_, index) => (index * 7 + (index % 3) * 90) % 256),
  );
  const picture = sharp(pixels, { raw: { width, height, channels: 3 } });
  const written = write(picture)
    .withIccProfile("p3")
    .withExif({
      IFD0: { Model: "Lantern 3000", ImageDescription: "Harbour wall" },
      IFD3: { GPSLatitudeRef: "N", GPSLatitude: "59/1 20/1 0/1", GPSLongitude: "18/1 4/1 0/1" },
    })
    .withMetadata({ orientation });
  return new Uint8Array(await written.toBuffer());
}

/**
 * The length field counts itself and the text but not the two marker bytes: 16 letters give 18, in
 * a segment of 20 bytes.
 */
function createSegment(marker: number, text: string): Uint8Array {
  const segment = new Uint8Array(4 + text.length);
  segment.set([255, marker]);
  toView(segment).setUint16(2, text.length + 2);
  segment.set(toLetters(text), 4);
  return segment;
}

/**
 * The 12 extra bytes are length, type and checksum, four each. The checksum covers type and text
 * but not the length.
 */
function createPngChunk(type: string, text: string): Uint8Array {
  const chunk = new Uint8Array(12 + text.length);
  toView(chunk).setUint32(0, text.length);
  chunk.set(toLetters(type + text), 4);
  toView(chunk).setUint32(8 + text.length, crc32(chunk.subarray(4, 8 + text.length)));
  return chunk;
}

/**
 * Chunks take an even number of bytes, while the size field leaves the padding out: the 35 letters
 * of XMP are stored as 44 bytes, header included.
 */
function createWebpChunk(id: string, text: string): Uint8Array {
  const chunk = new Uint8Array(8 + text.length + (text.length % 2));
  chunk.set(toLetters(id));
  toView(chunk).setUint32(4, text.length, true);
  chunk.set(toLetters(text), 8);
  return chunk;
}

const append = (bytes: Uint8Array, more: Uint8Array) => insertBytes(bytes, bytes.length, more);

const PHOTOGRAPHS: {
  type: string;
  write: (picture: Sharp) => Sharp;
  addMore: (bytes: Uint8Array) => Uint8Array;
}[] = [
  {
    type: "image/jpeg",
    write: (picture) => picture.jpeg(),
    // Content credentials, a comment, and what phones put behind the picture.
    addMore: (bytes) =>
      append(
        insertBytes(
          insertBytes(bytes, 2, createSegment(235, "signed-by-camera")),
          2,
          createSegment(254, "Lantern 3000"),
        ),
        append(bytes, toLetters("second-picture")),
      ),
  },
  {
    type: "image/jpeg",
    // A progressive JPEG has several scans, so the stripper has to go on reading segments after
    // the first one.
    write: (picture) => picture.jpeg({ progressive: true }),
    addMore: (bytes) =>
      append(
        insertBytes(
          insertBytes(bytes, 2, createSegment(225, `http://ns.adobe.com/xap/1.0/\0${XMP}`)),
          2,
          // Action cameras have a segment of their own.
          createSegment(230, "Lantern 3000"),
        ),
        toLetters("second-picture"),
      ),
  },
  {
    type: "image/png",
    write: (picture) => picture.png(),
    // Byte 33 is just behind the header chunk: 8 bytes of signature and 25 of IHDR, which has to
    // stay first.
    addMore: (bytes) =>
      append(
        insertBytes(
          insertBytes(bytes, 33, createPngChunk("caBX", "signed-by-camera")),
          33,
          createPngChunk("iTXt", `XML:com.adobe.xmp\0\0\0\0\0${XMP}`),
        ),
        toLetters("second-picture"),
      ),
  },
  {
    type: "image/webp",
    write: (picture) => picture.webp({ lossless: true }),
    addMore(bytes) {
      const more = append(
        append(bytes, createWebpChunk("C2PA", "signed-by-camera")),
        createWebpChunk("XMP ", XMP),
      );
      // The RIFF size counts everything after its first 8 bytes, so it must grow with the appended
      // chunks.
      toView(more).setUint32(4, more.length - 8, true);
      return more;
    },
  },
];

/**
 * Latin-1 turns each byte into one character, so planted letters can be found and indexes are byte
 * positions.
 */
const toText = (bytes: Uint8Array) => Buffer.from(bytes).toString("latin1");
const getPixels = (bytes: Uint8Array) => sharp(bytes).raw().toBuffer();

test.each(
  PHOTOGRAPHS.flatMap((photograph) => [1, 6, 3].map((orientation) => ({ ...photograph, orientation }))),
)("$type turned by $orientation looks the same, and names neither place nor camera", async (photograph) => {
  const { type, write, addMore, orientation } = photograph;
  const original = addMore(await takePicture(write, orientation));
  // Makes sure the texts really were in the input; otherwise finding none afterwards would prove
  // nothing.
  expect(SECRETS.filter((secret) => toText(original).includes(secret)).length).toBeGreaterThan(1);

  const file = new File([new Uint8Array(original)], "wall.of.stone", { type, lastModified: 7 });
  const stripped = await stripMediaMetadata(file);
  const bytes = new Uint8Array(await stripped.arrayBuffer());

  expect(SECRETS.filter((secret) => toText(bytes).includes(secret))).toEqual([]);
  expect([stripped.name, stripped.type, stripped.lastModified]).toEqual(["wall.of.stone", type, 7]);
  const { exif, xmp, icc, ...metadata } = await sharp(bytes).metadata();
  // An upright picture may have no orientation left, which counts as 1. For a turned JPEG, the
  // limit of 32 below is 6 bytes of header and 26 of block.
  expect([xmp, icc !== undefined, metadata.orientation ?? 1]).toEqual([undefined, true, orientation]);
  // Room for the one fact and no other.
  expect(exif?.length ?? 0).toBeLessThanOrEqual(orientation === 1 ? 0 : 32);
  expect(await getPixels(bytes)).toEqual(await getPixels(original));

  // What is clean already stays the same file.
  expect(await stripMediaMetadata(stripped)).toBe(stripped);
});

// The type only decides whether the file is read at all; after that the strippers try the bytes in
// turn, and the JPEG one accepts them.
test("a photograph under a wrong name is cleaned all the same", async () => {
  const original = await takePicture((picture) => picture.jpeg(), 1);
  const file = new File([new Uint8Array(original)], "a.png", { type: "image/png" });
  expect(await (await stripMediaMetadata(file)).text()).not.toContain("Lantern");
});

test("a PNG says how it is to be turned before its pixels, where browsers read it", async () => {
  const original = await takePicture((picture) => picture.png(), 8);
  const stripped = await stripMediaMetadata(
    new File([new Uint8Array(original)], "a.png", { type: "image/png" }),
  );
  const text = toText(new Uint8Array(await stripped.arrayBuffer()));
  // A missing chunk would give -1, which would pass the comparison below.
  expect(text.indexOf("eXIf")).toBeGreaterThan(0);
  expect(text.indexOf("eXIf")).toBeLessThan(text.indexOf("IDAT"));
});

// The first three announce more bytes than follow, as the JPEG segment does with 65535. The GIF
// has no stripper. In each case the very same File object must come back.
test.each([
  ["image/jpeg", [255, 216, 255, 225, 255, 255, 1]],
  ["image/png", [137, 80, 78, 71, 13, 10, 26, 10, 255, 0, 0, 0, 73, 68, 65, 84, 0, 0, 0, 0]],
  ["image/webp", [...toLetters("RIFF____WEBPEXIF"), 255, 0, 0, 0]],
  ["image/gif", [...toLetters("GIF89a")]],
])("a damaged %s goes out as it is", async (type, bytes) => {
  const file = new File([new Uint8Array(bytes)], "a", { type });
  expect(await stripMediaMetadata(file)).toBe(file);
});
