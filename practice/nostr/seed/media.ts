import { readSampleVideo } from "../../shared/sampleVideo.ts";
import { ringBell } from "../../shared/sounds.ts";
import type { Addresses } from "../addresses.ts";
import { getFileName, type MediaFile, type SeededFile, toSha256 } from "../media/files.ts";
import { type DrawnPicture, drawPictures } from "../media/pictures.ts";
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
  readonly files: SeededFile[];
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
    const store = (bytes: Buffer, type: string, server = "media"): SeededFile => ({
      servers: [server],
      sha256: toSha256(bytes),
      bytes,
      type,
      uploadedAtSeconds: nowSeconds,
    });
    const filmFile = store(film, "video/mp4");
    const bellsFile = store(bells, "audio/wav");
    this.files = [
      ...[...pictures.values()].map(({ bytes, picture }) => store(bytes, "image/jpeg", picture.movedTo)),
      filmFile,
      bellsFile,
    ];
    this.film = describe(this.getUrl(filmFile), {
      m: filmFile.type,
      x: filmFile.sha256,
      dim: "320x180",
      duration: "4",
    });
    this.bells = describe(this.getUrl(bellsFile), { m: bellsFile.type, x: bellsFile.sha256, duration: "3" });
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

  getUrl = (file: Pick<MediaFile, "sha256" | "type">): string =>
    `${this.#addresses.getOrigin("media")}/${getFileName(file)}`;

  getPicture(picture: Picture): Described {
    const drawn = this.#pictures.get(picture);
    if (!drawn) throw new Error(`Not drawn: ${JSON.stringify(picture)}`);
    return describe(this.getUrl({ sha256: drawn.sha256, type: "image/jpeg" }), {
      m: "image/jpeg",
      x: drawn.sha256,
      dim: `${drawn.width}x${drawn.height}`,
      blurhash: drawn.blurhash,
      alt: picture.alt,
    });
  }
}
