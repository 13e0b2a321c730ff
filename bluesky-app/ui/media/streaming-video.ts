import type Hls from "hls.js";
import { html, nothing, render } from "lit-html";
import { loadOnce } from "../../core/utils.ts";
import { loadNeededModule, waitToAskAgain } from "../../network/api.ts";
import { Component } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import { stopWhenLeft } from "./stopWhenLeft.ts";

/** The kit is large, and films that come as one file do without it. */
const loadPlayer = loadOnce(async () => {
  const [{ default: kit }, { playPlaylist }] = await Promise.all([
    loadNeededModule(() => import("hls.js")),
    loadNeededModule(() => import("./streaming-video/playlist.ts")),
  ]);
  return (film: HTMLVideoElement, src: string) => playPlaylist(kit, film, src);
});

/** One observer for all videos of the page: each loads only when it comes near the viewport. */
const streamingVideoObserver = new IntersectionObserver(
  (entries) => {
    for (const { isIntersecting, target } of entries) {
      if (!(target instanceof StreamingVideo)) continue;
      target.isNear = isIntersecting;
      if (!isIntersecting) {
        target.pauseAutoplay();
        continue;
      }
      void target.enableStreaming().then(() => {
        // The reader may have scrolled on, or gone to another page, while the player came.
        if (target.isNear && target.getClientRects().length > 0) target.resumeAutoplay();
      });
    }
  },
  { rootMargin: "200px" },
);

/** Whoever starts a film no longer listens to the one before, which may be far out of sight. */
function silenceOthers({ currentTarget: started }: { currentTarget: HTMLVideoElement }): void {
  if (started.paused || started.muted) return;
  for (const film of document.querySelectorAll<HTMLVideoElement>("streaming-video video")) {
    if (film !== started && !film.muted) film.pause();
  }
}

/** A video, streamed or from a file, that takes nothing from the network before it is near. */
export class StreamingVideo extends Component {
  /** Whether it was near the viewport when the observer last looked. */
  isNear = false;
  #state: "idle" | "enabling" | "enabled" = "idle";
  #player: Hls | null = null;
  #connection = new Connection();
  #isBuilt = false;

  connectedCallback(): void {
    if (!this.isConnected) return;
    if (!this.#isBuilt) {
      this.#isBuilt = true;
      this.#draw();
    }
    streamingVideoObserver.observe(this);
    if (this.#video) stopWhenLeft(this.#video, this.#connection, () => this.#pause());
    const page = this.closest<HTMLElement>(".page");
    // The observer doesn't tell of a page that was away for less than a frame.
    if (page) this.#connection.listen(page, "page-show", () => this.#lookAgain());
  }

  disconnectedCallback(): void {
    streamingVideoObserver.unobserve(this);
    this.#connection.end();
    // A redraw may only move the element; one that is really gone must not keep its buffer.
    setTimeout(() => {
      if (!this.isConnected) this.#destroyPlayer();
    }, 0);
  }

  get #video(): HTMLVideoElement | null {
    return this.querySelector("video");
  }

  async enableStreaming(): Promise<void> {
    const video = this.#video;
    if (this.#state !== "idle" || !video) return;
    const poster = this.getAttribute("poster");
    if (poster) video.poster = poster;
    const src = this.getAttribute("src") ?? "";
    if (!src.includes(".m3u8")) {
      const source = document.createElement("source");
      source.src = src;
      source.type = src.endsWith(".webm") ? "video/webm" : "video/mp4";
      video.append(source);
      this.#state = "enabled";
      return;
    }
    this.#state = "enabling";
    try {
      const play = await loadPlayer();
      if (!this.isConnected) {
        this.#state = "idle";
        return;
      }
      this.#player = play(video, src);
      this.#state = "enabled";
    } catch (error) {
      this.#state = "idle";
      void this.#lookAgainLater(error);
    }
  }

  /** The player's code may have met a moment without network. */
  async #lookAgainLater(error: unknown): Promise<void> {
    await waitToAskAgain(error);
    if (this.isConnected) this.#lookAgain();
  }

  #lookAgain(): void {
    streamingVideoObserver.unobserve(this);
    streamingVideoObserver.observe(this);
  }

  resumeAutoplay(): void {
    const video = this.#video;
    if (!this.hasAttribute("autoplay") || !video?.paused) return;
    video.play().catch(() => {
      // The platform may not allow it.
    });
  }

  /** The platform goes on playing out of sight what was started by a script. */
  pauseAutoplay(): void {
    if (this.hasAttribute("autoplay") && this.#video?.paused === false) this.#video.pause();
  }

  #pause(): void {
    const video = this.#video;
    if (!video) return;
    video.muted = true;
    video.pause();
  }

  #destroyPlayer(): void {
    if (!this.#player) return;
    this.#player.destroy();
    this.#player = null;
    this.#state = "idle";
  }

  #draw(): void {
    const isMuted = this.hasAttribute("muted");
    render(
      html`<video
        ?controls=${this.hasAttribute("controls")}
        ?autoplay=${this.hasAttribute("autoplay")}
        ?loop=${this.hasAttribute("loop")}
        ?playsinline=${this.hasAttribute("playsinline")}
        ?muted=${isMuted}
        aria-label=${this.getAttribute("alt") || nothing}
        @play=${silenceOthers}
        @volumechange=${silenceOthers}
      ></video>`,
      this,
    );
    // The attribute alone does not mute a video that a script has made.
    if (isMuted && this.#video) this.#video.muted = true;
  }
}
StreamingVideo.register();
