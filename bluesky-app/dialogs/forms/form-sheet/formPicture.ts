import { ImageCompressor } from "../../../dataLayer/posting/imageCompressor.ts";
import type { CropShape } from "../image-cropper.ts";

/** The servers take no larger avatars and banners. */
const MAX_PICTURE_BYTES = 1_000_000;

/** A picture that a form changes: the stored one, a newly framed one, or none. */
export class FormPicture {
  readonly name: "Avatar" | "Banner";
  readonly aspectRatio: number;
  readonly shape: CropShape;
  /** Shown while there is none. */
  readonly fallbackUrl: string | null;
  currentUrl: string | null = null;
  /** The data URL of a PNG. */
  framed: string | null = null;
  isRemoved = false;

  constructor(
    name: "Avatar" | "Banner",
    options: { aspectRatio: number; shape: CropShape; fallbackUrl?: string },
  ) {
    this.name = name;
    this.aspectRatio = options.aspectRatio;
    this.shape = options.shape;
    this.fallbackUrl = options.fallbackUrl ?? null;
  }

  get shownUrl(): string | null {
    return this.isRemoved ? null : (this.framed ?? this.currentUrl);
  }

  get hasChanged(): boolean {
    return this.framed !== null || this.isRemoved;
  }

  reset(currentUrl: string | null): void {
    this.currentUrl = currentUrl;
    this.framed = null;
    this.isRemoved = false;
  }

  async compress(): Promise<Blob | null> {
    if (!this.framed) return null;
    return (await new ImageCompressor().compressImage(this.framed, MAX_PICTURE_BYTES)).blob;
  }
}
