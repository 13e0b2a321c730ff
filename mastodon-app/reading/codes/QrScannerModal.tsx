/*
 * Films with the camera in a dialog, shows the text of the code it reads, and hands it over when
 * the user presses the button. An effect that runs once opens the camera, then creates the reader,
 * then starts watching, as each step needs the one before. Whatever has to be stopped is collected
 * in `ends` and run when the dialog goes. Texts that are read arrive through setText, so a later
 * code replaces an earlier one until the user accepts.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import type { QrScannerRequest } from "../../core/state/sheetRequests.ts";
import { type CameraStream, openCamera } from "./camera.ts";
import { createCodeReader, hasDetector, watchForCodes } from "./codeReader.ts";
import "./codes.css";

export interface QrScannerModalProps extends Pick<QrScannerRequest, "checkValidity" | "actionableText"> {
  /**
   * Gets no result when the user merely closes the dialog.
   */
  onClose: (result?: { text?: string }) => void;
}

/** Four corners of a square, each with its rounded bend */
const CORNERS =
  "M10 25V15Q10 10 15 10H25 M75 10H85Q90 10 90 15V25 M90 75V85Q90 90 85 90H75 M25 90H15Q10 90 10 85V75";

const isLandscape = () => Boolean(screen.orientation?.type.includes("landscape"));

/** Reads a code with the camera, and hands over its text when the user says so. */
export function QrScannerModal({ onClose, checkValidity, actionableText }: QrScannerModalProps) {
  const container = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const overlay = useRef<HTMLCanvasElement>(null);
  const [text, setText] = useState("");
  const [status, setStatus] = useState<"loading" | "default" | "error">("loading");
  const [landscape, setLandscape] = useState(isLandscape);
  // `checkValidity` is also asked about the empty string before anything has been read. It has to
  // refuse that, or the button appears at once.
  const isAccepted = checkValidity ? checkValidity(text) : text !== "";

  useEffect(() => {
    const turn = () => setLandscape(isLandscape());
    screen.orientation?.addEventListener("change", turn);
    return () => screen.orientation?.removeEventListener("change", turn);
  }, []);

  useEffect(() => {
    const element = video.current;
    if (!element) return;
    const ends: (() => void)[] = [];
    // Checked after each wait, because the cleanup may have run in the meantime and would never
    // see what is added to `ends` afterwards.
    let isOpen = true;
    async function film(element: HTMLVideoElement) {
      let camera: CameraStream | undefined;
      try {
        camera = await openCamera(element);
        // People may answer the browser's question after they have closed the sheet.
        if (!isOpen) return camera.stop();
        ends.push(camera.stop.bind(camera));
        const filming = camera;
        const reader = await createCodeReader({ video: element, overlay: overlay.current });
        // Only the reader needs stopping here: the camera was already in `ends` when the cleanup
        // ran.
        if (!isOpen) return reader.stop();
        ends.push(
          reader.stop,
          watchForCodes(() => reader.read(filming), setText),
        );
      } catch {
        if (isOpen) setStatus("error");
        // Covers a reader that cannot be created while the camera is running. In that case `ends`
        // holds the same stop and calls it again later, so stopping twice must do no harm.
        camera?.stop();
      }
    }
    void film(element);
    return () => {
      isOpen = false;
      for (const end of ends) end();
    };
  }, []);

  function measure({ currentTarget: { videoWidth, videoHeight } }: { currentTarget: HTMLVideoElement }) {
    // Both are 0 as long as the video does not know its size.
    if (!videoWidth || !videoHeight) return;
    const { style } = container.current ?? {};
    // Passed on as long and short side, not as width and height, so turning the device changes
    // nothing here: 1280 × 720 and 720 × 1280 both give 1280 and 720.
    style?.setProperty("--long-dimension", String(Math.max(videoWidth, videoHeight)));
    style?.setProperty("--short-dimension", String(Math.min(videoWidth, videoHeight)));
  }

  return (
    <div id="qr-scanner-container" role="dialog" aria-label={t("Scan QR code")} tabIndex={-1}>
      <header class="code-controls">
        <Loader hidden={status !== "loading"} />
        <button type="button" class="icon-btn" onClick={() => onClose()}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </button>
      </header>
      {status === "error" ? (
        <p class="ui-state" role="alert">
          {t("Unable to access camera. Please check permissions.")}
        </p>
      ) : (
        <div ref={container} class={`scanner-video${landscape ? " landscape" : ""}`}>
          <video
            ref={video}
            muted
            playsInline
            disablePictureInPicture
            onLoadedMetadata={() => setStatus("default")}
            onPlay={measure}
          />
          {!hasDetector && <canvas ref={overlay} />}
          <svg viewBox="0 0 100 100" aria-hidden="true">
            <path d={CORNERS} fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" />
          </svg>
        </div>
      )}
      <div class="scanner-result" aria-live="polite">
        {text && <p class="code-text bidi-isolate">{text}</p>}
        {isAccepted && (
          <button type="button" class="btn primary" onClick={() => onClose({ text })}>
            {actionableText ?? <Icon icon="arrow-right" alt={t("Next")} />}
          </button>
        )}
      </div>
    </div>
  );
}
