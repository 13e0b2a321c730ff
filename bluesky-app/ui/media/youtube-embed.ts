/*
 * Shows a link card for a YouTube video and replaces it with the embedded player when the card is
 * clicked. Connecting draws the card once and registers the ways to stop; `play` then renders the
 * iframe into the same element, and from then on a stop is sent to the frame as a message.
 * Disconnecting ends the registrations, and the next connection makes them anew.
 */
import { html, render } from "lit-html";
import { YOUTUBE_EMBED_BASE_URL } from "../../core/config.ts";
import { Component } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import { externalLinkTemplate } from "./externalLink.ts";
import { stopWhenLeft } from "./stopWhenLeft.ts";

const DEFAULT_ASPECT_RATIO = String(16 / 9);

/** A video's card that turns into its player on a click; nothing of the video's host loads before. */
export class YoutubeEmbed extends Component {
  /**
   * Survives a move within the document, so that reconnecting doesn't draw the card over a running
   * player.
   */
  #isBuilt = false;
  #isPlaying = false;
  #connection = new Connection();

  connectedCallback(): void {
    if (!this.isConnected) return;
    if (!this.#isBuilt) {
      this.#isBuilt = true;
      this.#drawPreview();
    }
    stopWhenLeft(this, this.#connection, () => this.#pause());
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  play(): void {
    this.#isPlaying = true;
    this.classList.add("is-playing");
    // `||` also replaces an empty attribute, which would be no valid ratio.
    this.style.aspectRatio = this.getAttribute("aspect-ratio") || DEFAULT_ASPECT_RATIO;
    render(
      html`<iframe
        src=${this.getPlayerSrc()}
        title=${this.getAttribute("video-title") ?? ""}
        allow="autoplay; fullscreen; encrypted-media; picture-in-picture"
        allowfullscreen
      ></iframe>`,
      this,
    );
    this.querySelector("iframe")?.focus();
  }

  getPlayerSrc(): string {
    const start = this.getAttribute("start") ?? "";
    // `start` is kept only if it is all digits: "90" stays, "1m" and "" become "0". Without
    // `enablejsapi` the player would not obey the command that `#pause` posts.
    const query = new URLSearchParams({
      autoplay: "1",
      start: /^\d+$/.test(start) ? start : "0",
      rel: "0",
      playsinline: "1",
      enablejsapi: "1",
      origin: window.location.origin,
    });
    return `${YOUTUBE_EMBED_BASE_URL}/${encodeURIComponent(this.getAttribute("video-id") ?? "")}?${query}`;
  }

  #pause(): void {
    // Before the click there is no frame to talk to.
    if (!this.#isPlaying) return;
    const command = JSON.stringify({ event: "command", func: "pauseVideo", args: [] });
    // The target origin makes the browser drop the message if the frame shows a page from
    // elsewhere.
    this.querySelector("iframe")?.contentWindow?.postMessage(command, new URL(YOUTUBE_EMBED_BASE_URL).origin);
  }

  #drawPreview(): void {
    const title = this.getAttribute("video-title") ?? "";
    render(
      externalLinkTemplate({
        url: this.getAttribute("url") ?? "",
        title,
        description: this.getAttribute("description") ?? "",
        image: this.getAttribute("thumb"),
        lazyLoadImages: true,
        ariaLabel: title ? `Play YouTube video: ${title}` : "Play YouTube video",
        onClick: () => this.play(),
      }),
      this,
    );
  }
}
YoutubeEmbed.register();
