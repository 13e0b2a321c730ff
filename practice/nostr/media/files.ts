import { createHash } from "node:crypto";

export interface MediaFile {
  /** Lower-case hex; also the file's name on its servers. */
  sha256: string;
  type: string;
  bytes: Buffer;
  uploadedAtSeconds: number;
}

/** A file of the seed, and the host names of the servers that have it. */
export interface SeededFile extends MediaFile {
  servers: string[];
}

const EXTENSIONS: Record<string, string> = {
  "image/jpeg": "jpg",
  "image/png": "png",
  "image/gif": "gif",
  "image/webp": "webp",
  "image/avif": "avif",
  "image/svg+xml": "svg",
  "video/mp4": "mp4",
  "video/webm": "webm",
  "audio/wav": "wav",
  "audio/mpeg": "mp3",
  "audio/webm": "weba",
  "audio/mp4": "m4a",
};

export const toSha256 = (bytes: Uint8Array): string => createHash("sha256").update(bytes).digest("hex");
export const getFileName = ({ sha256, type }: Pick<MediaFile, "sha256" | "type">): string =>
  `${sha256}.${EXTENSIONS[type] ?? "bin"}`;
