import type { AppBskyVideoDefs } from "@atcute/bluesky";
import { wait } from "../core/utils.ts";
import type { Wire } from "../core/wire.ts";
import { isPassing, waitToAskAgain } from "./api.ts";

export const VIDEO_MAX_BYTES = 100_000_000;
export const VIDEO_MAX_DURATION_S = 180;
export const VIDEO_MIME_TYPES: readonly string[] = [
  "video/mp4",
  "video/mpeg",
  "video/webm",
  "video/quicktime",
  "image/gif",
];
const DEFAULT_INTERVAL_MS = 1500;
/** Some refusals of large files can't be told from a lost line, and a film costs its sender something each time. */
const MAX_UPLOAD_ATTEMPTS = 5;

export type VideoValidationCode = "UNSUPPORTED_TYPE" | "TOO_LARGE" | "TOO_LONG" | "UNREADABLE";

const VALIDATION_MESSAGES: Record<VideoValidationCode, string> = {
  UNSUPPORTED_TYPE: "Unsupported video format. Please use mp4, webm, mov, mpeg, or gif.",
  TOO_LARGE: `Video is too large. Maximum size is ${Math.round(VIDEO_MAX_BYTES / 1_000_000)} MB.`,
  TOO_LONG: `Video is too long. Maximum duration is ${VIDEO_MAX_DURATION_S} seconds.`,
  UNREADABLE: "Could not read video file.",
};

/** The file can't be posted; the message says why, in words for the user. */
export class VideoValidationError extends Error {
  readonly code: VideoValidationCode;

  constructor(code: VideoValidationCode) {
    super(VALIDATION_MESSAGES[code]);
    this.name = "VideoValidationError";
    this.code = code;
  }
}

export function validateVideoFile(file: File): void {
  if (!VIDEO_MIME_TYPES.includes(file.type)) throw new VideoValidationError("UNSUPPORTED_TYPE");
  if (file.size > VIDEO_MAX_BYTES) throw new VideoValidationError("TOO_LARGE");
}

export interface VideoMetadata {
  /** In seconds. */
  duration: number;
  width: number;
  height: number;
  /** Null rather than zeros, which the post's schema refuses. */
  aspectRatio: { width: number; height: number } | null;
}

export function readVideoMetadata(file: File): Promise<VideoMetadata> {
  return new Promise((resolve, reject) => {
    const video = document.createElement("video");
    const address = URL.createObjectURL(file);
    video.preload = "metadata";
    video.onloadedmetadata = () => {
      const { duration, videoWidth: width, videoHeight: height } = video;
      URL.revokeObjectURL(address);
      if (duration > VIDEO_MAX_DURATION_S) {
        reject(new VideoValidationError("TOO_LONG"));
        return;
      }
      resolve({ duration, width, height, aspectRatio: width > 0 && height > 0 ? { width, height } : null });
    };
    video.onerror = () => {
      URL.revokeObjectURL(address);
      reject(new VideoValidationError("UNREADABLE"));
    };
    video.src = address;
  });
}

export type VideoJobStatus = Wire<AppBskyVideoDefs.JobStatus>;
/** What the post's video embed refers to. */
export type VideoBlob = Extract<VideoJobStatus["blob"], { $type: "blob" }>;

interface RequestOptions {
  signal?: AbortSignal;
}

/** What the uploader asks of the network client. */
export interface VideoApi {
  getVideoUploadLimits(options?: RequestOptions): Promise<{ canUpload: boolean; message?: string }>;
  uploadVideoBlob(file: File, options?: RequestOptions): Promise<VideoJobStatus>;
  getVideoJobStatus(jobId: string, options?: RequestOptions): Promise<VideoJobStatus>;
}

export interface PollJobOptions extends RequestOptions {
  onProgress?: (state: string, progress: number) => void;
  intervalMs?: number;
}

export interface VideoUploadOptions extends PollJobOptions {
  /** Called once the service has taken the file. */
  onJobStart?: (job: VideoJobStatus) => void;
}

/** Sends a video to the network's video service and waits until it is ready to be posted. */
export class VideoUploader {
  #api: VideoApi;

  constructor(api: VideoApi) {
    this.#api = api;
  }

  async upload(file: File, options: VideoUploadOptions = {}): Promise<VideoBlob> {
    const { onJobStart, ...polling } = options;
    const { signal } = polling;
    const job = await this.#send(file, signal);
    onJobStart?.(job);
    return this.pollJob(job.jobId, polling);
  }

  /** Begins again when the line breaks in the middle, or the service is busy. */
  async #send(file: File, signal: AbortSignal | undefined): Promise<VideoJobStatus> {
    for (let attempt = 1; ; attempt++) {
      try {
        const limits = await this.#api.getVideoUploadLimits({ signal });
        if (!limits.canUpload) throw new Error(limits.message || "Video uploads are not allowed");
        return await this.#api.uploadVideoBlob(file, { signal });
      } catch (error) {
        signal?.throwIfAborted();
        if (!isPassing(error) || (attempt >= MAX_UPLOAD_ATTEMPTS && navigator.onLine)) throw error;
        await waitToAskAgain(error, { signal });
      }
    }
  }

  /** A question without an answer is asked again at the next turn. */
  async #getStatus(jobId: string, signal: AbortSignal | undefined): Promise<VideoJobStatus | null> {
    try {
      return await this.#api.getVideoJobStatus(jobId, { signal });
    } catch (error) {
      signal?.throwIfAborted();
      if (!isPassing(error)) throw error;
      return null;
    }
  }

  async pollJob(jobId: string, options: PollJobOptions = {}): Promise<VideoBlob> {
    const { onProgress, signal, intervalMs = DEFAULT_INTERVAL_MS } = options;
    for (;;) {
      signal?.throwIfAborted();
      const status = await this.#getStatus(jobId, signal);
      if (status) onProgress?.(status.state, status.progress ?? 0);
      if (status?.state === "JOB_STATE_COMPLETED") {
        const { blob } = status;
        if (!blob || !("ref" in blob)) throw new Error("Video job completed but returned no blob");
        return blob;
      }
      if (status?.state === "JOB_STATE_FAILED") {
        throw new Error(status.error || status.message || "Video processing failed");
      }
      await wait(intervalMs);
    }
  }
}
