/** The image CDN that the app view's answers name, whichever CDN this client is set to use. */
export const NETWORK_CDN_URL = "https://cdn.bsky.app";

export const YOUTUBE_SHORT_LINK_HOST = "youtu.be";
export const YOUTUBE_SITE_HOSTS: readonly string[] = [
  "youtube.com",
  "www.youtube.com",
  "m.youtube.com",
  "music.youtube.com",
];
