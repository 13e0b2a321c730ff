import { atom, getDefaultStore } from "jotai";
import { backgroundAudioPlayingAtom } from "../../providers/contexts/backgroundAudioPlayingAtom.ts";
import { isEmbeddedPlayer, isMediaPlaying, type Medium } from "./medium.ts";

/** Sound that goes on playing while its listener reads elsewhere. */
export interface BackgroundAudio {
  src: string;
  /** Seconds from its beginning. */
  time: number;
  /** The author. */
  pubkey: string | undefined;
}

export class BackgroundAudioEvent extends CustomEvent<BackgroundAudio> {
  constructor(audio: BackgroundAudio) {
    super("playAudioBackground", { detail: audio });
  }
}

/** Whether the page has a place for the mini player now. An open conversation on a phone takes it. */
export const hasMiniPlayerAtom = atom(false);

interface AutoPlayRequest {
  media: Medium;
  /** Whether it still makes sense. */
  canPlay: () => boolean;
}

function isInPage(media: Medium): boolean {
  const element = isEmbeddedPlayer(media) ? media.getFrame() : media;
  return element?.isConnected ?? false;
}

/** Turning a phone moves the box behind a film in full screen out of view: that is no reason to stop it. */
function isShownBeyondPage(media: Medium): boolean {
  const element = isEmbeddedPlayer(media) ? media.getFrame() : media;
  if (!element) return false;
  return (
    document.pictureInPictureElement === element ||
    document.fullscreenElement === element ||
    // An iPhone's own player, which no standard type knows.
    Reflect.get(element, "webkitDisplayingFullscreen") === true
  );
}

/** A start that a pause or another source overtakes is no fault. */
const isInterruption = (error: unknown) => error instanceof DOMException && error.name === "AbortError";

const stop = (media: Medium) => (isEmbeddedPlayer(media) ? media.pauseVideo() : media.pause());

/** Lets one medium play at a time in the whole client. */
export class MediaManager extends EventTarget {
  currentMedia: Medium | undefined;
  /** A start that the browser hasn't answered yet. */
  pendingPlayRequest: { media: Medium } | undefined;
  /** A film in view that waits for its turn. */
  pendingAutoPlayRequest: AutoPlayRequest | undefined;

  /** The medium plays, whoever has started it. */
  registerPlaying(media: Medium | null | undefined): void {
    this.activate(media);
  }

  /** The medium has paused or ended: the next one may play. */
  registerPaused(media: Medium | null | undefined): void {
    if (!media) return;
    if (this.pendingPlayRequest?.media === media) this.pendingPlayRequest = undefined;
    this.cancelAutoPlay(media);
    if (this.currentMedia !== media) return;
    this.currentMedia = undefined;
    this.playPendingAutoPlayRequest();
  }

  /** Not while it shows in full screen or in a window of its own. */
  pause(media: Medium | null | undefined): void {
    if (!media || isShownBeyondPage(media)) return;
    this.registerPaused(media);
    stop(media);
  }

  async play(media: Medium | null | undefined): Promise<void> {
    if (!media) return;
    this.cancelAutoPlay(media);
    this.activate(media);
    if (isMediaPlaying(media) || this.pendingPlayRequest?.media === media) return;

    const request = { media };
    this.pendingPlayRequest = request;
    try {
      await (isEmbeddedPlayer(media) ? media.playVideo() : media.play());
      if (this.pendingPlayRequest === request) this.pendingPlayRequest = undefined;
    } catch (error) {
      if (!isInterruption(error)) console.error("Error playing media:", error);
      if (this.pendingPlayRequest === request) this.registerPaused(media);
    }
  }

  /** For a film that has come into view: it waits while another medium plays. */
  autoPlay(media: Medium | null | undefined, canPlay: () => boolean = () => true): void {
    if (!media) return;
    this.releaseDetachedCurrentMedia();
    const { pictureInPictureElement } = document;
    if (pictureInPictureElement instanceof HTMLMediaElement && isMediaPlaying(pictureInPictureElement))
      return;

    const current = this.currentMedia;
    const isCurrentPlaying = current !== undefined && isMediaPlaying(current);
    if (isCurrentPlaying && getDefaultStore().get(backgroundAudioPlayingAtom)) return;
    if (current && current !== media && (isCurrentPlaying || this.pendingPlayRequest?.media === current)) {
      this.pendingAutoPlayRequest = { media, canPlay };
      return;
    }
    this.pendingAutoPlayRequest = undefined;
    void this.play(media);
  }

  cancelAutoPlay(media: Medium | null | undefined): void {
    if (this.pendingAutoPlayRequest?.media === media) this.pendingAutoPlayRequest = undefined;
  }

  /** The slot has its new owner before the others stop: what waits for a free one must not start now. */
  activate(media: Medium | null | undefined): void {
    if (!media) return;
    const previous = this.currentMedia;
    this.currentMedia = media;
    const { pictureInPictureElement } = document;
    const others = [pictureInPictureElement instanceof HTMLMediaElement && pictureInPictureElement, previous];
    for (const other of others) {
      if (!other || other === media) continue;
      this.registerPaused(other);
      stop(other);
    }
  }

  releaseDetachedCurrentMedia(): void {
    const media = this.currentMedia;
    if (!media || isInPage(media)) return;
    this.currentMedia = undefined;
    if (this.pendingPlayRequest?.media === media) this.pendingPlayRequest = undefined;
    this.cancelAutoPlay(media);
  }

  playPendingAutoPlayRequest(): void {
    const request = this.pendingAutoPlayRequest;
    this.pendingAutoPlayRequest = undefined;
    if (request?.canPlay()) this.autoPlay(request.media, request.canPlay);
  }

  /** Hands a sound to the mini player, which stays while people browse on. */
  playAudioBackground(src: string, time = 0, pubkey?: string): void {
    this.dispatchEvent(new BackgroundAudioEvent({ src, time, pubkey }));
    getDefaultStore().set(backgroundAudioPlayingAtom, true);
  }

  stopAudioBackground(): void {
    this.dispatchEvent(new Event("stopAudioBackground"));
    getDefaultStore().set(backgroundAudioPlayingAtom, false);
  }
}

export const mediaManager = new MediaManager();

/** For the events "play", "pause" and "ended", which arrive late: by then the medium may do something else. */
export function reportPlayback(media: Medium): void {
  if (isMediaPlaying(media)) mediaManager.registerPlaying(media);
  else mediaManager.registerPaused(media);
}
