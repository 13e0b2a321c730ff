const PATTERNS = [
  /(?:youtube\.com\/watch\?v=|youtu\.be\/|youtube\.com\/embed\/)([\w-]+)/,
  /youtube\.com\/watch\?(?:.*?&)?v=([\w-]+)/,
  /youtube\.com\/shorts\/([\w-]+)/,
  /youtube\.com\/live\/([\w-]+)/,
];
const SHORTS = 2;

export interface YoutubeVideo {
  videoId: string | undefined;
  /** Made for phones held upright. */
  isShort: boolean;
}

/** Reads which film an address of YouTube's leads to. */
export function parseYoutubeUrl(url: string): YoutubeVideo {
  for (const [index, pattern] of PATTERNS.entries()) {
    const videoId = pattern.exec(url)?.[1];
    if (videoId) return { videoId, isShort: index === SHORTS };
  }
  return { videoId: undefined, isShort: false };
}
