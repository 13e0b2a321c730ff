import { readSampleVideo } from "../../bluesky/seed/video.ts";
import type { Addresses } from "../addresses.ts";
import { getFileName, type MediaFile, toSha256 } from "../media/files.ts";
import { type DrawnPicture, drawPictures } from "../media/pictures.ts";
import { ringBell } from "../media/sounds.ts";
import type { Picture } from "./types.ts";

interface Described {
  url: string;
  /** The "imeta" tag of a note that shows it. */
  tag: string[];
}

const describe = (url: string, fields: Record<string, string | undefined>): Described => ({
  url,
  tag: [
    "imeta",
    `url ${url}`,
    ...Object.entries(fields).flatMap(([name, value]) => (value ? [`${name} ${value}`] : [])),
  ],
});

/** The pictures, the film and the sounds of the seed, and where they can be fetched. */
export class SeedMedia {
  readonly files: MediaFile[];
  readonly film: Described;
  readonly bells: Described;
  readonly #pictures: Map<Picture, DrawnPicture>;
  readonly #addresses: Addresses;

  private constructor(
    addresses: Addresses,
    nowSeconds: number,
    pictures: Map<Picture, DrawnPicture>,
    film: Buffer,
  ) {
    this.#addresses = addresses;
    this.#pictures = pictures;
    const bells = ringBell([523, 440, 392, 330]);
    const store = (bytes: Buffer, type: string): MediaFile => ({
      sha256: toSha256(bytes),
      bytes,
      type,
      uploadedAtSeconds: nowSeconds,
    });
    const filmFile = store(film, "video/mp4");
    const bellsFile = store(bells, "audio/wav");
    this.files = [
      ...[...pictures.values()].map(({ bytes }) => store(bytes, "image/jpeg")),
      filmFile,
      bellsFile,
    ];
    const getUrl = (file: MediaFile) => `${addresses.getOrigin("media")}/${getFileName(file)}`;
    this.film = describe(getUrl(filmFile), {
      m: filmFile.type,
      x: filmFile.sha256,
      dim: "320x180",
      duration: "4",
    });
    this.bells = describe(getUrl(bellsFile), { m: bellsFile.type, x: bellsFile.sha256, duration: "3" });
  }

  static async create(
    addresses: Addresses,
    nowSeconds: number,
    pictures: Picture[],
    folder: string,
  ): Promise<SeedMedia> {
    const [drawn, film] = await Promise.all([drawPictures(pictures, folder), readSampleVideo()]);
    return new SeedMedia(addresses, nowSeconds, drawn, film);
  }

  getPicture(picture: Picture): Described {
    const drawn = this.#pictures.get(picture);
    if (!drawn) throw new Error(`Not drawn: ${JSON.stringify(picture)}`);
    const url = `${this.#addresses.getOrigin("media")}/${getFileName({ sha256: drawn.sha256, type: "image/jpeg" })}`;
    return describe(url, {
      m: "image/jpeg",
      x: drawn.sha256,
      dim: `${drawn.width}x${drawn.height}`,
      blurhash: drawn.blurhash,
      alt: picture.alt,
    });
  }
}
