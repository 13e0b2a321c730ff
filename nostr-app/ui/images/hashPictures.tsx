/*
 * Turns the two kinds of compact picture hashes into small blurred previews. A thumbhash becomes a
 * data address for an img element, while a blurhash is painted on a canvas after mounting.
 */
import { decode } from "blurhash";
import { useEffect, useRef } from "react";
import { thumbHashToDataURL } from "thumbhash";
import { joinClasses } from "../joinClasses.ts";

/**
 * Canvas, pixel buffer and decoder must agree on this: 32 by 32 pixels with 4 bytes each make 4096
 * bytes.
 */
const SIZE = 32;

/** A picture made of a thumbhash; none when a stranger's bytes make no picture. */
export function drawThumbHash(thumbHash: Uint8Array): string | undefined {
  try {
    return thumbHashToDataURL(thumbHash);
  } catch {
    return undefined;
  }
}

function drawBlurhash(canvas: HTMLCanvasElement | null, blurHash: string): void {
  const context = canvas?.getContext("2d");
  if (!context) return;
  // A malformed hash makes decode throw; the canvas then stays empty and the page goes on.
  try {
    const pixels = context.createImageData(SIZE, SIZE);
    pixels.data.set(decode(blurHash, SIZE, SIZE));
    context.putImageData(pixels, 0, 0);
  } catch (error) {
    console.error("Failed to decode blurhash:", error);
  }
}

export function BlurhashImage({ blurHash, className }: { blurHash?: string; className?: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (!blurHash) return;
    // The words go before.
    const timer = setTimeout(() => drawBlurhash(canvas.current, blurHash));
    return () => clearTimeout(timer);
  }, [blurHash]);
  if (!blurHash) return null;
  return <canvas ref={canvas} width={SIZE} height={SIZE} className={joinClasses("image-hash", className)} />;
}
