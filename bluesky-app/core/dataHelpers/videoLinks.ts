/*
 * Recognises YouTube addresses by host and takes the video id, start time and short flag from
 * them; any other input gives null, which isVideoLink turns into false.
 */
import { YOUTUBE_SHORT_LINK_HOST, YOUTUBE_SITE_HOSTS } from "../config.ts";

export interface YouTubeVideo {
  videoId: string;
  /** Where playing begins, in seconds. */
  startTime: number;
  isShort: boolean;
}

/**
 * Each unit is optional but the order is fixed: "1h2m3s" gives 3600 + 120 + 3 = 3723, while "3s2m"
 * does not match and counts as 0.
 */
const START_TIME = /^(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s?)?$/;

/** Seconds of a start time such as "90", "45s" or "1h2m3s"; 0 for anything else. */
export function parseYouTubeStartTime(text: string | null | undefined): number {
  const [, hours = 0, minutes = 0, seconds = 0] = START_TIME.exec(text ?? "") ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

export function parseYouTubeVideoFromUrl(address: string | null | undefined): YouTubeVideo | null {
  if (!address || !URL.canParse(address)) return null;
  const { hostname, pathname, searchParams } = new URL(address);
  // The slice drops the empty piece before the leading slash, so "/shorts/abc" gives page "shorts"
  // and id "abc".
  const [page, id] = pathname.split("/").slice(1);
  let videoId: string | null | undefined;
  let isShort = false;
  if (hostname === YOUTUBE_SHORT_LINK_HOST) {
    videoId = page;
  } else if (YOUTUBE_SITE_HOSTS.includes(hostname)) {
    isShort = page === "shorts";
    videoId = isShort || page === "live" ? id : searchParams.get("v");
  }
  if (!videoId || !/^[\w-]+$/.test(videoId)) return null;
  return { videoId, startTime: parseYouTubeStartTime(searchParams.get("t")), isShort };
}

export function isVideoLink(address: string | null | undefined): boolean {
  return parseYouTubeVideoFromUrl(address) !== null;
}
