export type MediaKind = "audio" | "video";

/** A server that says nothing counts as one that hasn't the file. */
const ANSWERS_WITHIN_MS = 30_000;

/** Finds out whether an address brings pictures or only sound; none when it brings neither. */
export function probeMediaKind(url: string, signal: AbortSignal): Promise<MediaKind | undefined> {
  // Loads as the players do: a server needs to allow nothing for that.
  const probe = document.createElement("video");
  const ends = new AbortController();
  const until = { signal: ends.signal };
  return new Promise<MediaKind | undefined>((resolve) => {
    const giveUp = () => resolve(undefined);
    probe.addEventListener(
      "loadedmetadata",
      () => resolve(probe.videoWidth > 0 || probe.videoHeight > 0 ? "video" : "audio"),
      until,
    );
    probe.addEventListener("error", giveUp, until);
    AbortSignal.any([signal, AbortSignal.timeout(ANSWERS_WITHIN_MS)]).addEventListener(
      "abort",
      giveUp,
      until,
    );
    probe.preload = "metadata";
    probe.src = url;
  }).finally(() => {
    ends.abort();
    probe.removeAttribute("src");
    probe.load();
  });
}
