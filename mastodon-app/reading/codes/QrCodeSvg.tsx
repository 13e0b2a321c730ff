/*
 * Draws a text as an SVG code, if wanted with a picture in the middle, a tint taken from another
 * picture, and a caption. QrCodeSvg encodes the text and hands the matrix to Code, which lays
 * everything out in units of one module. The middle stays filled until useArena reports that its
 * picture has loaded or failed; only then is a hole made for it. The high error correction is what
 * makes up for the modules lost there, so it must not be lowered without a look at the size of the
 * hole.
 */
import { useEffect, useId, useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import { encodeQR } from "qr";
import { attempt } from "../../core/util/attempt.ts";
import { isTransparent } from "./isTransparent.ts";
import { createModulePath, getHole, type Matrix } from "./modulePath.ts";
import "./codes.css";

const MARGIN = 2;
/**
 * Share of the width by which the tint reaches past each edge, so that the faded rim of the blur
 * falls outside the code. A code of 21 modules is 25 wide with its margins, and the tint goes 6.25
 * further on each side.
 */
const OVERHANG = 0.25;
/** A module of the code is a pixel here, and browsers cut letters of two pixels. */
const CAPTION_SCALE = 0.1;

export interface QrCodeSvgProps {
  text: string;
  /** In the middle */
  arena?: string;
  /** Tints the code */
  backgroundMask?: string;
  arenaCircle?: boolean;
  caption?: string;
}

/** Nothing for a text that no code can hold. */
function createMatrix(text: string): Matrix | null {
  // The border of one module is cut off again in the next line, since the drawing adds its own
  // margin through the viewBox.
  const bordered = attempt(() => encodeQR(text, "raw", { ecc: "high", border: 1 }));
  return bordered && bordered.slice(1, -1).map((row) => row.slice(1, -1));
}

type Arena = "solid" | "transparent" | undefined;

/** Whether the picture for the middle has been tried, and whether one sees through it. */
function useArena(address: string | undefined): Arena {
  const [settled, setSettled] = useState<{ address?: string; state: Arena }>({ state: undefined });
  useEffect(() => {
    if (!address) return;
    // Keeps a picture that loads late from settling the state after the address has changed or the
    // component is gone.
    let isWanted = true;
    const image = new Image();
    // Has to be set before `src`, which starts the request. Pixels of a picture from another
    // origin can be read only if it was fetched this way.
    image.crossOrigin = "anonymous";
    const settle = (state: Arena) => isWanted && setSettled({ address, state });
    image.onload = () => settle(isTransparent(image) ? "transparent" : "solid");
    // A failure counts as solid as well. A server that does not allow CORS ends up here, yet the
    // plain SVG image further down may still show its picture.
    image.onerror = () => settle("solid");
    image.src = address;
    return () => {
      isWanted = false;
    };
  }, [address]);
  // In the first render after a change, the state still belongs to the previous picture; comparing
  // the addresses keeps it from being used for the new one.
  return address && settled.address === address ? settled.state : undefined;
}

/**
 * Seven modules wide: the stroke of width 1 runs from 0.5 to 6.5 and so covers 0 to 7.
 */
function Marker() {
  return (
    <>
      <rect x="0.5" y="0.5" width="6" height="6" rx="1.1" fill="none" stroke="currentColor" />
      <rect x="2" y="2" width="3" height="3" rx="0.6" fill="currentColor" />
    </>
  );
}

/** A text as a code of rounded bars, with a picture in the middle. */
export function QrCodeSvg(props: QrCodeSvgProps) {
  const matrix = useMemo(() => (props.text ? createMatrix(props.text) : null), [props.text]);
  return matrix ? <Code {...props} matrix={matrix} /> : null;
}

function Code({
  text,
  matrix,
  arena,
  backgroundMask,
  arenaCircle = true,
  caption,
}: QrCodeSvgProps & { matrix: Matrix }) {
  // Prefixes the ids of filter, mask and clip path, which would clash if a page held several
  // codes.
  const id = useId();
  const settled = useArena(arena);
  const size = matrix.length;
  const hole = settled ? getHole(size, arenaCircle) : undefined;
  // Depends on whether there is a hole, not on the object, which may be a new one at each render.
  // Its shape follows from the matrix and `arenaCircle`, and both are listed.
  const path = useMemo(() => createModulePath(matrix, hole), [matrix, Boolean(hole), arenaCircle]);
  const captionBox = useRef<HTMLDivElement>(null);
  const [captionHeight, setCaptionHeight] = useState(0);
  // Measured before the browser paints, so the first height of 0 is not seen. The caption is laid
  // out at ten pixels to a module: 40 pixels make 4 modules.
  useLayoutEffect(() => setCaptionHeight((captionBox.current?.offsetHeight ?? 0) * CAPTION_SCALE), [caption]);

  const width = size + 2 * MARGIN;
  // With 21 modules and a caption 4 high, the drawing is 25 wide and 25 + 2 + 4 = 31 high.
  const height = width + (caption ? MARGIN + captionHeight : 0);
  // Leaves one module free around the picture: a hole from 8 to 17 gives a picture 7 wide that
  // starts at 9.
  const side = hole ? hole.end - hole.start - 2 : 0;
  const origin = hole ? hole.start + 1 : 0;
  // A picture with transparent parts keeps its own outline instead of being cut to a circle.
  const isClipped = arenaCircle && settled !== "transparent";
  // Drawn once as the code and, where there is a tint, again in white inside the mask, so that the
  // tint shows only on the modules. That works because the colour is inherited.
  const modules = (
    <path d={path} fill="currentColor" stroke="currentColor" stroke-linejoin="round" stroke-linecap="round" />
  );
  const markers = [
    [0, 0],
    [size - 7, 0],
    [0, size - 7],
  ].map(([x, y]) => (
    <g key={`${x} ${y}`} transform={`translate(${x} ${y})`}>
      <Marker />
    </g>
  ));
  const overhang = width * OVERHANG;

  return (
    <svg
      class="qr-code"
      viewBox={`${-MARGIN} ${-MARGIN} ${width} ${height}`}
      shape-rendering="geometricPrecision"
      role="img"
      aria-label={caption ?? text}
    >
      {modules}
      {markers}
      {backgroundMask && (
        <>
          <filter id={`${id}tint`}>
            <feGaussianBlur stdDeviation="2" />
            <feColorMatrix type="saturate" values="2" />
            <feComponentTransfer>
              <feFuncR type="linear" slope="1.2" intercept="0.3" />
              <feFuncG type="linear" slope="1.2" intercept="0.3" />
              <feFuncB type="linear" slope="1.2" intercept="0.3" />
            </feComponentTransfer>
          </filter>
          <mask id={`${id}mask`}>
            <g style={{ color: "#fff" }}>
              {modules}
              {markers}
            </g>
            {hole && isClipped && (
              <circle cx={origin + side / 2} cy={origin + side / 2} r={side / 2} fill="#000" />
            )}
            {hole && !arenaCircle && <rect x={origin} y={origin} width={side} height={side} fill="#000" />}
          </mask>
          <g mask={`url(#${id}mask)`}>
            <image
              href={backgroundMask}
              x={-MARGIN - overhang}
              y={-MARGIN - overhang}
              width={width + 2 * overhang}
              height={width + 2 * overhang}
              preserveAspectRatio="none"
              opacity="0.5"
              filter={`url(#${id}tint)`}
            />
          </g>
        </>
      )}
      {hole && arena && (
        <>
          <clipPath id={`${id}arena`}>
            <circle cx={origin + side / 2} cy={origin + side / 2} r={side / 2} />
          </clipPath>
          <image
            href={arena}
            x={origin}
            y={origin}
            width={side}
            height={side}
            preserveAspectRatio="xMidYMid slice"
            clip-path={isClipped ? `url(#${id}arena)` : undefined}
          />
        </>
      )}
      {caption && (
        <g transform={`translate(0 ${size + MARGIN}) scale(${CAPTION_SCALE})`}>
          <foreignObject width={size / CAPTION_SCALE} height={captionHeight / CAPTION_SCALE}>
            <div ref={captionBox} class="qr-code-caption bidi-isolate">
              {caption}
            </div>
          </foreignObject>
        </g>
      )}
    </svg>
  );
}
