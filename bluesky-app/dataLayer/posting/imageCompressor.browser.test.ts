/*
 * Runs the compressor on the browser's real image decoder and canvas, which the plain unit tests
 * replace. A PNG drawn here goes through the compressor alone, then through the link card of
 * `PostCreator`, whose upload is stubbed.
 */
import { expect, test } from "vitest";
import { readFileAsDataUrl } from "../../core/utils.ts";
import type { Api } from "../../network/api.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import { ImageCompressor } from "./imageCompressor.ts";
import { PostCreator } from "./postCreator.ts";

/**
 * The left half is red and the right half stays transparent, so both kinds of pixel reach the
 * encoder.
 */
function drawPng(width: number, height: number): string {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  if (context) context.fillStyle = "red";
  context?.fillRect(0, 0, width / 2, height);
  return canvas.toDataURL("image/png");
}

test("a picture becomes a JPEG of the allowed size, white where it was transparent", async () => {
  const compressor = new ImageCompressor();
  const { blob, width, height } = await compressor.compressImage(drawPng(6000, 3000));
  expect([blob.type, width, height]).toEqual(["image/jpeg", 4000, 2000]);
  const img = await compressor.loadImageFromDataUrl(await readFileAsDataUrl(blob));
  const canvas = compressor.renderImageToCanvas({ img, width: 40, height: 20 });
  // Column 35 of 40 lies in the half that was transparent. The margin below 255 leaves room for
  // JPEG's losses, and the fallback `[0]` makes a missing context fail.
  const pixel = canvas.getContext("2d")?.getImageData(35, 10, 1, 1).data;
  expect(Math.min(...(pixel ?? [0]))).toBeGreaterThan(250);
  await expect(compressor.compressImage("data:image/png;base64,AAAA")).rejects.toThrow();
});

test("a link card gets its picture, and goes without one that can't be read", async () => {
  const api = {
    // The stub hands back the blob's own type, so `image/jpeg` below proves that the PNG was
    // encoded anew before its upload.
    uploadBlob: async ({ type, size }: Blob) => ({
      $type: "blob",
      ref: { $link: "x" },
      mimeType: type,
      size,
    }),
  } as unknown as Api;
  const creator = new PostCreator(api, {} as IdentityResolver);
  const card = { url: "https://example.com/", title: "Title", description: "" };
  const embed = await creator._prepareExternalEmbed({ ...card, image: drawPng(20, 10) });
  expect(embed?.external.thumb).toMatchObject({ ref: { $link: "x" }, mimeType: "image/jpeg" });
  const broken = await creator._prepareExternalEmbed({ ...card, image: "data:text/html,404" });
  expect(broken?.external).toEqual({ uri: card.url, title: "Title", description: "" });
});
