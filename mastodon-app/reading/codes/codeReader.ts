import type { CameraStream } from "./camera.ts";

interface Detector {
  detect(source: HTMLVideoElement): Promise<readonly { rawValue: string }[]>;
}

declare global {
  /** Chromium's; others do without. */
  var BarcodeDetector:
    | { new (options: { formats: string[] }): Detector; getSupportedFormats(): Promise<readonly string[]> }
    | undefined;
}

export const hasDetector = globalThis.BarcodeDetector !== undefined;

const loadDecoder = () => import("qr/dom.js");
const PRELOAD_DELAY_MS = 1000;
const FORMAT = "qr_code";

if (!hasDetector) setTimeout(() => void loadDecoder().catch(() => {}), PRELOAD_DELAY_MS);

interface ReaderElements {
  video: HTMLVideoElement;
  /** Only where the platform has no detector */
  overlay: HTMLCanvasElement | null;
}

interface CodeReader {
  read(camera: CameraStream): Promise<string | undefined>;
  stop(): void;
}

/** On phones without the maker's services there is a detector that knows no codes. */
async function createDetector(): Promise<Detector | undefined> {
  const { BarcodeDetector } = globalThis;
  const formats = await BarcodeDetector?.getSupportedFormats().catch((): string[] => []);
  return BarcodeDetector && formats?.includes(FORMAT)
    ? new BarcodeDetector({ formats: [FORMAT] })
    : undefined;
}

/** The platform's own eye for codes, or ours. */
export async function createCodeReader({ video, overlay }: ReaderElements): Promise<CodeReader> {
  const detector = await createDetector();
  if (detector) {
    return { read: async () => (await detector.detect(video))[0]?.rawValue, stop() {} };
  }
  const { QRCanvas } = await loadDecoder();
  const decoder = new QRCanvas(overlay ? { overlay } : {}, {
    cropToSquare: false,
    overlayMainColor: "transparent",
    overlayFinderColor: "rgba(255, 0, 255, 0.5)",
  });
  return { read: (camera) => camera.readFrame(decoder), stop: () => decoder.clear() };
}

/** Looks for a code once a frame, and never twice at a time, until the returned function is called. */
export function watchForCodes(
  read: () => Promise<string | undefined>,
  onText: (text: string) => void,
): () => void {
  let frame = requestAnimationFrame(look);
  let isWanted = true;
  async function look() {
    try {
      const text = await read();
      if (text && isWanted) onText(text);
    } catch {
      // The next frame may be a better one.
    }
    if (isWanted) frame = requestAnimationFrame(look);
  }
  return () => {
    isWanted = false;
    cancelAnimationFrame(frame);
  };
}
