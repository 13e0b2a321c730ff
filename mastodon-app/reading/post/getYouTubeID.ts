/** The video that a link leads to, when it is one of YouTube's */
export function getYouTubeID(url: string): string | undefined {
  return /watch\?v=([\w-]+)/.exec(url)?.[1];
}
