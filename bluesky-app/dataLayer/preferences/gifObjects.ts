import type { GifFormat, GifObject } from "../../core/wire.ts";

/** Whether the client can show the GIF: it has an id and a small animated form of known size. */
export function isValidGif(gif: unknown): gif is GifObject {
  if (typeof gif !== "object" || gif === null) return false;
  const { id, media_formats: formats } = gif as Partial<GifObject>;
  const tinygif = formats?.tinygif;
  return (
    typeof id === "string" &&
    id !== "" &&
    typeof tinygif?.url === "string" &&
    Array.isArray(tinygif.dims) &&
    tinygif.dims.length === 2
  );
}

/** What the client reads of a GIF; the history travels with the preferences, so it stays small. */
export function createMinimalGifObject(gif: GifObject): GifObject {
  const formats: GifObject["media_formats"] = {};
  for (const name of ["gif", "tinygif", "preview", "mp4", "webm"] as const) {
    const format = gif.media_formats[name];
    if (!format) continue;
    const reduced: GifFormat = { url: format.url };
    if (name === "gif" || name === "tinygif") reduced.dims = format.dims;
    formats[name] = reduced;
  }
  return {
    id: gif.id,
    title: gif.title,
    content_description: gif.content_description,
    media_formats: formats,
  };
}
