/*
 * Draws a text as a QR code with the logo in its middle. The drawing library is loaded on demand;
 * once it is there, a code object is made for each value and size, and an effect puts its canvas
 * into the box. A failed load or a text that can't be encoded shows a message of the same width
 * instead.
 */
import { useEffect, useMemo, useRef } from "react";
import { useLookup } from "../providers/hooks/useLookup.ts";
import { useMessages } from "../providers/hooks/useMessages.ts";
import { fetchCode } from "../services/util/fetchCode.ts";
import { LOGO_PATH } from "./drawings/logoPath.ts";
import "./QrCode.css";

/**
 * The size is a fifth of the view box: 1080 / 5 = 216 and 1228 / 5 ≈ 246. The markup must be
 * URI-encoded below, since the "#" of the colour would otherwise begin a fragment and cut the
 * image off.
 */
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="216" height="246" viewBox="0 0 1080 1228"><path fill="#5b3d9e" fill-rule="evenodd" d="${LOGO_PATH}"/></svg>`;
/** The mark in the middle of every code. It needs no request, so that a code can be drawn offline. */
export const logoAssetUrl = `data:image/svg+xml,${encodeURIComponent(LOGO)}`;

interface QrCodeProps {
  value: string;
  /** In CSS pixels. */
  size?: number;
}

/** Draws the codes. */
const importKit = () => import("qr-code-styling");
/**
 * Stands outside the component, so its identity is the same in every render.
 */
const loadKit = () => fetchCode(importKit);

/** Fails for a text that is too long for a code. */
function createCode(kit: Awaited<ReturnType<typeof loadKit>>, value: string, size: number) {
  // The canvas is drawn in device pixels: size 180 at a ratio of 2 gives 360, and the logo margin
  // 8. The effect in `QrCode` brings it back to 180 CSS pixels.
  const ratio = window.devicePixelRatio || 2;
  return new kit.default({
    data: value,
    width: size * ratio,
    height: size * ratio,
    type: "canvas",
    qrOptions: { errorCorrectionLevel: "M" },
    image: logoAssetUrl,
    imageOptions: { margin: 4 * ratio },
    dotsOptions: { type: "extra-rounded" },
    cornersDotOptions: { type: "extra-rounded" },
    cornersSquareOptions: { type: "extra-rounded" },
  });
}

export function QrCode({ value, size = 180 }: QrCodeProps) {
  const t = useMessages();
  const box = useRef<HTMLDivElement>(null);
  const { value: kit, error } = useLookup("kit", loadKit);
  // Undefined means that the library isn't there yet and leaves the box empty; null means that
  // drawing failed and leads to the message.
  const code = useMemo(() => {
    try {
      return kit && createCode(kit, value, size);
    } catch (failure) {
      console.error("A text can't be drawn as a code:", failure);
      return null;
    }
  }, [kit, value, size]);

  useEffect(() => {
    if (!code || !box.current) return;
    // `append` adds to what is there, so the box is emptied first and again in the cleanup;
    // otherwise a new value would leave two codes.
    box.current.replaceChildren();
    code.append(box.current);
    const canvas = box.current.querySelector("canvas");
    // Only the width is set; the height follows from the proportions of the canvas.
    if (canvas) canvas.style.width = `${size}px`;
    return () => box.current?.replaceChildren();
  }, [code, size]);

  // The room is there before the code is.
  const style = { width: `min(100%, ${size + 16}px)` };
  if (error instanceof Error || code === null) {
    return (
      <p className="qr-code qr-code-failure" style={style}>
        {error instanceof Error ? error.message : t("Something went wrong")}
      </p>
    );
  }
  return <div ref={box} className="qr-code" style={style} />;
}
