import { type ImageMeta, readImageMeta } from "../../services/media/uploads/readImageMeta.ts";

/** A film that the browser can't read says nothing for ever. */
const VIDEO_TIME_LIMIT_MS = 5000;

function readVideoSize(file: Blob): Promise<string | undefined> {
  return new Promise((resolve) => {
    const url = URL.createObjectURL(file);
    const video = document.createElement("video");
    const finish = () => {
      clearTimeout(timer);
      const { videoWidth, videoHeight } = video;
      video.removeAttribute("src");
      URL.revokeObjectURL(url);
      resolve(videoWidth && videoHeight ? `${videoWidth}x${videoHeight}` : undefined);
    };
    const timer = setTimeout(finish, VIDEO_TIME_LIMIT_MS);
    video.onloadedmetadata = finish;
    video.onerror = finish;
    video.preload = "metadata";
    video.src = url;
  });
}

/** The size of a picture or film, and a tiny copy of a picture, as far as they can be read. */
export async function probeMediaInfo(file: Blob): Promise<Partial<ImageMeta>> {
  try {
    if (!file.type.startsWith("video/")) return (await readImageMeta(file)) ?? {};
    const dim = await readVideoSize(file);
    return dim ? { dim } : {};
  } catch {
    return {};
  }
}
