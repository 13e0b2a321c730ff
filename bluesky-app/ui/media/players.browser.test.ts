/*
 * Exercises the streaming video and the YouTube card in a real browser, so that the actual
 * intersection and resize observers decide when something loads, plays or stops. The HLS library
 * is replaced by a fake that puts its instances into a shared list, and `play` and `pause` are
 * spies, so the tests read effects from those records and from the DOM. Tests append elements to
 * one shared page container, then scroll, hide or move it and wait for the observers. Since
 * container, spies and list outlive a test, the hooks around each test reset them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/post.css";
import { YOUTUBE_EMBED_BASE_URL } from "../../core/config.ts";
import "../disclosures/moderation-warning.ts";
import { StreamingVideo } from "./streaming-video.ts";
import { YoutubeEmbed } from "./youtube-embed.ts";

interface FakePlayer {
  source: string;
  isDestroyed: boolean;
  tell(event: string, details?: object): void;
}
/**
 * `vi.mock` is lifted above the imports, so its factory can only use values that are hoisted too.
 * The fake asks `kit.isSupported` at each call, which lets a test switch support off after the
 * module was loaded.
 */
const kit = vi.hoisted(() => ({ isSupported: true, players: [] as FakePlayer[] }));
vi.mock("hls.js", () => ({
  default: class {
    static isSupported = () => kit.isSupported;
    static Events = { ERROR: "error", DESTROYING: "destroying" };
    static ErrorTypes = { NETWORK_ERROR: "network" };
    source = "";
    isDestroyed = false;
    /**
     * With no levels, a retry in `playPlaylist` takes the `loadSource` branch, which the fake
     * records; it has no `startLoad`.
     */
    levels = [];
    #listeners = new Map<string, (event: string, details: object) => void>();
    constructor() {
      kit.players.push(this);
    }
    on(event: string, listener: () => void) {
      // Holds one listener per event name, and a later one would replace it. `playPlaylist`
      // registers a single one for each of its two events.
      this.#listeners.set(event, listener);
    }
    tell(event: string, details = {}) {
      this.#listeners.get(event)?.(event, details);
    }
    loadSource(source: string) {
      this.source = source;
    }
    attachMedia() {}
    destroy() {
      // Must be told, as this is what makes `playPlaylist` abort a retry that is still waiting.
      this.tell("destroying");
      this.isDestroyed = true;
    }
  },
}));

const place = document.createElement("div");
// The film looks for its closest `.page` when it is connected and listens there for `page-show`.
place.className = "page";
/**
 * Spying on the prototype covers the videos that the components create themselves; `mock.contexts`
 * then tells which element was meant.
 */
const play = vi.spyOn(HTMLMediaElement.prototype, "play");
const pause = vi.spyOn(HTMLMediaElement.prototype, "pause");
const changePage = () => window.dispatchEvent(new Event("page-transition"));

function addVideo(src: string, ...flags: string[]): StreamingVideo {
  const video = new StreamingVideo();
  video.setAttribute("src", src);
  for (const flag of flags) video.setAttribute(flag, "");
  place.append(video);
  return video;
}
/** Until the observer has reported once more: it speaks at least once of everything newly observed. */
const observed = () =>
  new Promise<void>((resolve) => {
    const observer = new IntersectionObserver(() => {
      observer.disconnect();
      // The timer lets the other observer callbacks of this frame, and the promise steps they
      // start, run before the test goes on.
      setTimeout(resolve, 0);
    });
    observer.observe(place);
  });

beforeEach(async () => {
  // The height matters: the observer looks 200px beyond the window, so a film pushed down by
  // 2000px is well past 800 + 200 = 1000 and counts as far away.
  await page.viewport(1000, 800);
  document.body.append(place);
  // `resumeAutoplay` chains a `catch` to the result, so the stub has to return a promise. It
  // starts nothing, so `paused` stays true and a later resume calls `play` again.
  play.mockReset().mockResolvedValue();
  pause.mockReset();
  kit.players.length = 0;
  kit.isSupported = true;
});
afterEach(() => {
  document.body.replaceChildren();
  place.replaceChildren();
  place.style.paddingTop = "";
  window.scrollTo(0, 0);
});

describe("a film", () => {
  test("takes nothing from the network before it is near, and then once", async () => {
    place.style.paddingTop = "2000px";
    const video = addVideo("/a.webm");
    video.setAttribute("poster", "data:,");
    await observed();
    // The selector looks at descendants only, so the poster attribute on the outer element doesn't
    // match; it is copied to the inner video when streaming is enabled.
    expect(video.querySelector("source, [poster]")).toBeNull();
    window.scrollTo(0, 2000);
    await vi.waitFor(() => expect(video.querySelector("source")?.type).toBe("video/webm"));
    window.scrollTo(0, 0);
    await observed();
    window.scrollTo(0, 2000);
    await observed();
    expect(video.querySelectorAll("source")).toHaveLength(1);
    expect(kit.players).toHaveLength(0);
  });

  test("gets one player, which ends when the film has left the page and not when it only moves", async () => {
    const video = addVideo("/a.m3u8?x", "autoplay", "muted");
    // The first call sets the state to "enabling" before it awaits anything, so the second, and
    // the observer's own, return early.
    void video.enableStreaming();
    void video.enableStreaming();
    await vi.waitFor(() => expect(kit.players).toMatchObject([{ source: "/a.m3u8?x", isDestroyed: false }]));
    // Moving disconnects and reconnects the element in one go. The timer set on disconnection then
    // finds it connected and spares the player.
    place.prepend(video);
    await observed();
    expect(kit.players).toHaveLength(1);
    expect(kit.players[0]?.isDestroyed).toBe(false);
    video.remove();
    await vi.waitFor(() => expect(kit.players[0]?.isDestroyed).toBe(true));
    place.append(video);
    await vi.waitFor(() => expect(kit.players).toHaveLength(2));
    expect(play).toHaveBeenCalled();
  });

  test("a player that arrives after the film has gone is not used", async () => {
    const video = addVideo("/a.m3u8");
    const enabling = video.enableStreaming();
    // `enableStreaming` is still awaiting the player's code here; it checks `isConnected`
    // afterwards and goes back to "idle".
    video.remove();
    await enabling;
    expect(kit.players).toHaveLength(0);
  });

  test("goes on once the network is back, unless it was refused", async () => {
    addVideo("/a.m3u8");
    await vi.waitFor(() => expect(kit.players).toHaveLength(1));
    const [player] = kit.players;
    if (!player) return;
    const fail = (code: number) => {
      // A retry loads the same address again, so it would go unnoticed if the old one were still
      // there.
      player.source = "";
      player.tell("error", { fatal: true, type: "network", response: { code } });
      window.dispatchEvent(new Event("online"));
    };
    // 404 lies in the refused range of 400 to 499 (429 excepted), so no retry is planned. Code 0
    // below is no refusal and leads to `loadSource`.
    fail(404);
    await observed();
    expect(player.source).toBe("");
    fail(0);
    await vi.waitFor(() => expect(player.source).toBe("/a.m3u8"));
  });

  test("is handed to a browser that plays lists of pieces itself", async () => {
    kit.isSupported = false;
    const video = addVideo("/a.m3u8");
    await vi.waitFor(() => expect(video.querySelector("video")?.getAttribute("src")).toBe("/a.m3u8"));
  });

  test("stops at a change of page; when the page is back, only what plays by itself goes on", async () => {
    const gif = addVideo("/a.mp4", "autoplay", "loop");
    addVideo("/b.mp4", "controls");
    await vi.waitFor(() => expect(play).toHaveBeenCalledOnce());
    changePage();
    // Both films are stopped and muted, whether or not they play by themselves.
    expect(pause).toHaveBeenCalledTimes(2);
    expect(gif.querySelector("video")?.muted).toBe(true);
    place.hidden = true;
    await observed();
    place.hidden = false;
    await vi.waitFor(() => expect(play).toHaveBeenCalledTimes(2));
    // Gone and back before anything was drawn.
    changePage();
    place.dispatchEvent(new CustomEvent("page-show"));
    await vi.waitFor(() => expect(play).toHaveBeenCalledTimes(3));
    // The film with controls lacks `autoplay`, so `resumeAutoplay` leaves it alone and both later
    // calls belong to the GIF.
    expect(play.mock.contexts.slice(1)).toEqual(Array(2).fill(gif.querySelector("video")));
  });

  test("falls silent when its tab is left or a warning closes over it, also far from the window", async () => {
    const { parentElement } = addVideo("/a.mp4", "controls");
    await observed();
    place.style.paddingTop = "2000px";
    await observed();
    expect(pause).not.toHaveBeenCalled();
    // The film was already out of view, so the intersection observer sees no change. The resize
    // observer in `stopWhenLeft` notices that the film has no boxes any more.
    if (parentElement) parentElement.hidden = true;
    await vi.waitFor(() => expect(pause).toHaveBeenCalledOnce());
    // The container is shared and `afterEach` doesn't reset `hidden`.
    place.hidden = false;
  });

  test("a film with sound stops the one before, and a GIF that was passed rests", async () => {
    const films = [
      addVideo("/a.mp4", "controls"),
      addVideo("/b.mp4", "controls"),
      addVideo("/c.mp4", "autoplay", "muted"),
    ];
    const [first, second, gif] = films.map((film) => film.querySelector("video") as HTMLVideoElement);
    // Nothing really plays here, yet `silenceOthers` ignores a paused film and `pauseAutoplay`
    // acts only when `paused` is false.
    for (const film of [first, second, gif]) vi.spyOn(film!, "paused", "get").mockReturnValue(false);
    await observed();
    // A muted film silences nobody, and a muted one isn't silenced by others either.
    gif?.dispatchEvent(new Event("play"));
    expect(pause).not.toHaveBeenCalled();
    second?.dispatchEvent(new Event("play"));
    expect(pause.mock.contexts).toEqual([first]);
    // All three go out of sight, but only the one with `autoplay` is paused for that.
    place.style.paddingTop = "2000px";
    await vi.waitFor(() => expect(pause.mock.contexts).toEqual([first, gif]));
  });

  test("does not begin in a page that was left while its player came", async () => {
    const video = new StreamingVideo();
    video.setAttribute("autoplay", "");
    let finish = () => {};
    const enable = vi.spyOn(video, "enableStreaming").mockReturnValue(
      new Promise((resolve) => {
        finish = resolve;
      }),
    );
    place.append(video);
    await vi.waitFor(() => expect(enable).toHaveBeenCalled());
    changePage();
    place.hidden = true;
    // The observer hasn't reported the hidden page yet, so `isNear` may still be true; the check
    // for client rects is what prevents playing.
    finish();
    await observed();
    place.hidden = false;
    // Checked at once, since the observer's next report of the visible page would start the film.
    expect(play).not.toHaveBeenCalled();
  });

  test("neither loads nor plays under a warning", async () => {
    const warning = document.createElement("moderation-warning");
    warning.setAttribute("label", "Covered");
    const video = new StreamingVideo();
    video.setAttribute("src", "/a.mp4");
    // The film joins the warning before either is in the document, so it is never connected
    // uncovered.
    warning.append(video);
    place.append(warning);
    await observed();
    expect(video.querySelector("source")).toBeNull();
    await userEvent.click(page.getByRole("button", { name: "Covered" }));
    await vi.waitFor(() => expect(video.querySelector("source")).not.toBeNull());
  });
});

describe("a film of the video service", () => {
  function addEmbed(attributes: Record<string, string> = {}): YoutubeEmbed {
    const embed = new YoutubeEmbed();
    // Attributes must be set before the element is appended, because the preview is drawn once, on
    // connection. The slash in the id shows that it gets encoded.
    const all = { "video-id": "a/b", url: "https://www.youtube.com/watch?v=a", ...attributes };
    for (const [name, value] of Object.entries(all)) embed.setAttribute(name, value);
    place.append(embed);
    return embed;
  }

  test("loads its player at a click, in the film's own shape", async () => {
    const embed = addEmbed({ start: "90", "aspect-ratio": "0.5625", "video-title": "Fog" });
    // Nothing is sent to anybody before.
    changePage();
    expect(embed.querySelector("iframe")).toBeNull();
    // Keeps the test off the network, and a blank frame shares the page's origin, without which
    // its `postMessage` could not be spied on.
    vi.spyOn(embed, "getPlayerSrc").mockReturnValue("about:blank");
    await userEvent.click(page.getByRole("link", { name: "Play YouTube video: Fog" }));
    const frame = embed.querySelector("iframe");
    expect(frame?.title).toBe("Fog");
    expect(document.activeElement).toBe(frame);
    // Browsers may write the ratio back as `0.5625 / 1`, so only its beginning is compared.
    expect(embed.style.aspectRatio).toMatch(/^0\.5625/);
    const post = vi.spyOn(frame?.contentWindow as Window, "postMessage").mockReturnValue();
    changePage();
    expect(post).toHaveBeenCalledExactlyOnceWith(
      '{"event":"command","func":"pauseVideo","args":[]}',
      new URL(YOUTUBE_EMBED_BASE_URL).origin,
    );
  });

  test("begins where the link says, if it says a number", () => {
    const query = (start: string) =>
      `autoplay=1&start=${start}&rel=0&playsinline=1&enablejsapi=1&origin=${encodeURIComponent(location.origin)}`;
    // Only a string made entirely of digits is passed on; anything else begins at 0.
    const cases: [string, string][] = [
      ["90", "90"],
      ["-3", "0"],
      ["1m", "0"],
      ["", "0"],
    ];
    for (const [start, expected] of cases) {
      expect(addEmbed({ start }).getPlayerSrc()).toBe(`${YOUTUBE_EMBED_BASE_URL}/a%2Fb?${query(expected)}`);
    }
  });

  test("leaves a click with a modifier key to the browser", () => {
    const embed = addEmbed();
    const link = embed.querySelector("a");
    expect(link?.ariaLabel).toBe("Play YouTube video");
    const click = new MouseEvent("click", { bubbles: true, cancelable: true, ctrlKey: true });
    let wasLeftAlone = false;
    place.addEventListener(
      "click",
      (event) => {
        // The event reaches the container after the link's own handler, so `defaultPrevented`
        // shows what that handler did. Preventing it here keeps the browser from opening the link.
        wasLeftAlone = !event.defaultPrevented;
        event.preventDefault();
      },
      { once: true },
    );
    link?.dispatchEvent(click);
    expect(wasLeftAlone).toBe(true);
    expect(embed.querySelector("iframe")).toBeNull();
  });
});
