import type { QRCanvas } from "qr/dom.js";

/** A camera that films into a video element. */
export class CameraStream {
  readonly #stream: MediaStream;
  readonly #video: HTMLVideoElement;

  constructor(stream: MediaStream, video: HTMLVideoElement) {
    this.#stream = stream;
    this.#video = video;
    for (const name of ["autoplay", "muted", "playsinline"]) video.setAttribute(name, "");
    video.srcObject = stream;
  }

  /** What the picture of this moment holds, if it holds a code. */
  async readFrame(decoder: QRCanvas): Promise<string | undefined> {
    const { videoWidth, videoHeight } = this.#video;
    if (!videoWidth || !videoHeight) return undefined;
    const found = await decoder.drawImage(this.#video, videoHeight, videoWidth);
    return typeof found === "string" ? found : undefined;
  }

  stop(): void {
    for (const track of this.#stream.getTracks()) track.stop();
  }
}

/** Films with the camera at the back, if there is one. */
export async function openCamera(video: HTMLVideoElement): Promise<CameraStream> {
  const stream = await navigator.mediaDevices.getUserMedia({
    video: { height: { ideal: 720 }, width: { ideal: 1280 }, facingMode: "environment" },
  });
  return new CameraStream(stream, video);
}
