import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";

export interface CodeScanner {
  /** Switches the camera off, also while it is still starting. */
  stop: () => void;
}

interface ScanHandlers {
  video: HTMLVideoElement | null;
  onfound: (text: string) => void;
  /** The camera could not be started. */
  onfailure: (error: unknown) => void;
  /** It has started, and shows nothing. */
  onblack: () => void;
}

const PICTURE_TIME_LIMIT_MS = 1000;

/** Reads a QR code with the camera, the rear one if there is one. */
export function startCodeScanner({ video, onfound, onfailure, onblack }: ScanHandlers): CodeScanner {
  const ended = new AbortController();
  const { signal } = ended;

  async function start(): Promise<void> {
    if (!video) throw new Error("Video element not found");
    const { default: QrScanner } = await fetchCode(() => import("qr-scanner"));
    if (!(await QrScanner.hasCamera())) throw new Error(lookupMessage("No camera found"));
    if (signal.aborted) return;
    const scanner = new QrScanner(video, ({ data }) => !signal.aborted && onfound(data), {
      highlightScanRegion: true,
      highlightCodeOutline: true,
      preferredCamera: "environment",
    });
    signal.addEventListener("abort", () => scanner.destroy());
    await scanner.start();
    if (signal.aborted) return;
    const timer = setTimeout(() => video.videoWidth === 0 && onblack(), PICTURE_TIME_LIMIT_MS);
    signal.addEventListener("abort", () => clearTimeout(timer));
  }

  start().catch((error: unknown) => !signal.aborted && onfailure(error));
  return { stop: () => ended.abort() };
}
