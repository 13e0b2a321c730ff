/*
 * Compares the encoder's output with fixed identifiers and byte sequences, since a single
 * differing byte gives a record another hash. The three posts run through the whole path from
 * object to identifier and build on each other as replies. The tables below them take single
 * values through the CBOR step, accepted ones as hex and refused ones by their message. Base32 is
 * checked last, in both directions.
 */
import { expect, test } from "vitest";
import { base32Decode, base32Encode, cborEncodeValue, computeRecordCid } from "./recordCid.ts";

/**
 * The start of the record addresses that the replies below refer to.
 */
const POSTS = "at://did:plc:ana2222222222222222222222/app.bsky.feed.post";

/**
 * The record mixes text of several bytes per character, nested lists, blob links and integers of
 * different widths. Its facet offsets count UTF-8 bytes: the two cats take 8 bytes, so
 * "example.com" runs from 25 to 36, while string indexes would start it at 21.
 */
const first = {
  $type: "app.bsky.feed.post",
  text: "Zwei Katzen 🐈🐈 auf example.com, gesehen von @ben.example.com #katzen",
  createdAt: "2026-01-02T03:04:05.678Z",
  langs: ["de", "en"],
  facets: [
    {
      index: { byteStart: 25, byteEnd: 36 },
      features: [{ $type: "app.bsky.richtext.facet#link", uri: "https://example.com/?q=a&b=ü" }],
    },
    {
      index: { byteStart: 50, byteEnd: 66 },
      features: [{ $type: "app.bsky.richtext.facet#mention", did: "did:plc:ben2222222222222222222222" }],
    },
  ],
  embed: {
    $type: "app.bsky.embed.images",
    images: [
      {
        alt: "",
        image: {
          $type: "blob",
          ref: { $link: "bafkreigh2akiscaildcqabsyg3dfr6chu3fgpregiymsck7e7aqa4s52zy" },
          mimeType: "image/jpeg",
          size: 976543,
        },
        aspectRatio: { width: 4000, height: 3000 },
      },
      {
        alt: "Schläft",
        image: {
          $type: "blob",
          ref: { $link: "bafkreigh2akiscaildcqabsyg3dfr6chu3fgpregiymsck7e7aqa4s52zy" },
          mimeType: "image/png",
          size: 17,
        },
        aspectRatio: { width: 1, height: 1 },
      },
    ],
  },
  labels: { $type: "com.atproto.label.defs#selfLabels", values: [{ val: "graphic-media" }] },
};
/**
 * The cid of the quoted post is an ordinary string and is encoded as text, unlike the blob's ref,
 * whose $link object becomes a binary link. The reply is added in the test, because it needs the
 * identifier of the first post.
 */
const second = {
  $type: "app.bsky.feed.post",
  text: "",
  createdAt: "2026-01-02T03:04:05.679Z",
  embed: {
    $type: "app.bsky.embed.recordWithMedia",
    record: {
      $type: "app.bsky.embed.record",
      record: {
        uri: "at://did:plc:ben2222222222222222222222/app.bsky.feed.post/3kpost2222222",
        cid: "bafyreidfayvfuwqa7qlnopdjiqrxzs6blmoeu4rujcjtnci5beludirz2a",
      },
    },
    media: {
      $type: "app.bsky.embed.video",
      video: {
        $type: "blob",
        ref: { $link: "bafkreigh2akiscaildcqabsyg3dfr6chu3fgpregiymsck7e7aqa4s52zy" },
        mimeType: "video/mp4",
        size: 99999999,
      },
      aspectRatio: { width: 9, height: 16 },
    },
  },
};
const third = { $type: "app.bsky.feed.post", text: "Ende", createdAt: "2026-01-02T03:04:05.680Z" };

// The expected identifiers come from another implementation, the data servers' own.
test("a thread written in one go names its posts as the server will", async () => {
  // The order matters: each identifier becomes part of the next record, so a wrong byte in the
  // first post changes all three results.
  const root = { uri: `${POSTS}/3kfirst222222`, cid: await computeRecordCid(first) };
  // The second post answers the first directly, so root and parent are the same; the third has the
  // second as its parent.
  const middle = await computeRecordCid({ ...second, reply: { root, parent: root } });
  const parent = { uri: `${POSTS}/3ksecond22222`, cid: middle };
  expect([root.cid, middle, await computeRecordCid({ ...third, reply: { root, parent } })]).toEqual([
    "bafyreia4btgbis7dlsbekd4aoz5yl6esb27xknl2742iawmkcpbq2dtxvm",
    "bafyreibn5mtve2i4idt3agotsvpydo3fx3xqpvkdxgh7onwtdha2goe62q",
    "bafyreibbdtgkxrxy73cjlf47daj7dv424zsxqnfr65blksbqs6rvvsfisi",
  ]);
});

function encodeHex(value: unknown): string {
  const bytes: number[] = [];
  cborEncodeValue(bytes, value);
  // Without the padding a byte such as 0x01 would give one digit, and the strings could no longer
  // be read byte by byte.
  return bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

// The numbers stand on both sides of a change in width: 23 fits into the first byte, 24 needs one
// more. In the map, "a" and "b" come before "aa", and the undefined entry is missing from the
// count too (a3). An object with $link and a second key is an ordinary map, not a link.
test.each([
  [23, "17"],
  [24, "1818"],
  [-1, "20"],
  [-25, "3818"],
  [2 ** 16, "1a00010000"],
  [2 ** 32, "1b0000000100000000"],
  [-(2 ** 53) + 1, "3b001ffffffffffffe"],
  ["ü", "62c3bc"],
  [[true, false, null], "83f5f4f6"],
  [{ b: 1, aa: 2, a: 3, gone: undefined }, "a361610361620162616102"],
  [{ $link: "bae" }, "d82a420001"],
  [{ $link: "bae", x: 1 }, "a261780165246c696e6b63626165"],
])("%j is encoded in its one shortest form", (value, hex) => {
  expect(encodeHex(value)).toBe(hex);
});

// 2 ** 53 is whole but beyond the safe integers, so it is refused like a fraction. An undefined
// list element is an error, although an undefined property is merely left out.
test.each([
  [1.5, "Cannot CBOR-encode non-integer number: 1.5"],
  [2 ** 53, "Cannot CBOR-encode non-integer number: 9007199254740992"],
  [[undefined], "Cannot CBOR-encode value of type undefined"],
  [new Date(0), "Cannot CBOR-encode value of type object"],
  [{ $link: "zQm" }, "Unsupported CID multibase (expected base32): zQm"],
  [{ $link: "bA" }, "Invalid base32 character: A"],
])("a value without such a form is refused: %s", (value, message) => {
  // The value sits inside an object, so the refusal also has to come up through the nested call.
  expect(() => encodeHex({ value })).toThrow(message);
});

test("base32 keeps every byte", () => {
  // These 2,048 bits fill 409 characters and 3 bits of another, so the round trip also covers the
  // 2 filler bits that the decoder drops.
  const bytes = Array.from({ length: 256 }, (_, index) => index);
  expect(base32Decode(base32Encode(bytes))).toEqual(bytes);
  // The eight ones split into 11111, which is "7", and 111, filled up to 11100, which is "4".
  expect(base32Encode([0xff])).toBe("74");
});
