import QRCodeStyling from "qr-code-styling";
import { type ComponentProps, useEffect, useRef, useState } from "react";
import "./primitives.css";

// Stand-ins with the names and properties of two primitives of ui/, until those are there.

/** Draws the value as a code. */
export function QrCode({ value, size = 180 }: { value: string; size?: number }) {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const box = place.current;
    if (!box) return;
    const code = new QRCodeStyling({ data: value, width: size, height: size, type: "canvas", margin: 8 });
    code.append(box);
    return () => box.replaceChildren();
  }, [value, size]);
  return <div ref={place} className="p-qr-code" style={{ width: size, height: size }} />;
}

export function Image({
  image,
  errorPlaceholder,
  ...props
}: Omit<ComponentProps<"img">, "src"> & {
  image: { url: string; pubkey?: string };
  errorPlaceholder: string;
}) {
  const [failedUrl, setFailedUrl] = useState("");
  const { url } = image;
  const src = failedUrl === url ? errorPlaceholder : url;
  // biome-ignore lint/a11y/useAltText: comes with the properties
  return <img src={src} onError={() => setFailedUrl(url)} {...props} />;
}
