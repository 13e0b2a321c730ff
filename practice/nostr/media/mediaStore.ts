import { type MediaFile, toSha256 } from "./files.ts";

/** What each media server has, by host name and hash. */
export class MediaStore {
  readonly #files = new Map<string, Map<string, MediaFile>>();

  add(server: string, file: MediaFile): void {
    const files = this.#files.get(server) ?? new Map<string, MediaFile>();
    this.#files.set(server, files.set(file.sha256, file));
  }
  find(server: string, sha256: string): MediaFile | undefined {
    return this.#files.get(server)?.get(sha256);
  }
  delete(server: string, sha256: string): boolean {
    return this.#files.get(server)?.delete(sha256) ?? false;
  }
  save(server: string, bytes: Buffer, type: string): MediaFile {
    const file = { sha256: toSha256(bytes), bytes, type, uploadedAtSeconds: Math.floor(Date.now() / 1000) };
    this.add(server, file);
    return file;
  }
}
