/** The numbers that YouTube's players tell. */
export const YoutubePlayerState = {
  UNSTARTED: -1,
  ENDED: 0,
  PLAYING: 1,
  PAUSED: 2,
  BUFFERING: 3,
} as const;

/** Stands for a player in a frame that another site fills. */
export interface EmbeddedPlayer {
  playVideo: () => void;
  pauseVideo: () => void;
  stopVideo: () => void;
  destroy: () => void;
  mute: () => void;
  unMute: () => void;
  isMuted: () => boolean;
  getPlayerState: () => number;
  getCurrentTime: () => number;
  getDuration: () => number;
  getFrame: () => HTMLIFrameElement | null;
}

/** What plays: an element of the page, or a player in a frame. */
export type Medium = HTMLMediaElement | EmbeddedPlayer;

export const isEmbeddedPlayer = (media: Medium): media is EmbeddedPlayer => "pauseVideo" in media;

export function isMediaPlaying(media: Medium): boolean {
  if (!isEmbeddedPlayer(media)) return !media.paused && !media.ended;
  const state = media.getPlayerState();
  return state === YoutubePlayerState.PLAYING || state === YoutubePlayerState.BUFFERING;
}
