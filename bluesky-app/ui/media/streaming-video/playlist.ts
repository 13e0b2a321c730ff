import type Hls from "hls.js";
import { markUnanswered, waitToAskAgain } from "../../../network/api.ts";

const MAX_BUFFER_SIZE = 10_000_000;

/** Another try would only be refused again. */
const isRefusal = (status = 0): boolean => status >= 400 && status < 500 && status !== 429;

/** Plays a film that comes in pieces. Gives the player, unless the browser needs none. */
export function playPlaylist(kit: typeof Hls, film: HTMLVideoElement, src: string): Hls | null {
  if (!kit.isSupported()) {
    film.src = src;
    return null;
  }
  const player = new kit({ maxBufferSize: MAX_BUFFER_SIZE });
  const end = new AbortController();
  const loadLater = async (): Promise<void> => {
    const failure = new Error("The film did not come");
    markUnanswered(failure);
    do await waitToAskAgain(failure, end);
    while (film.getClientRects().length === 0);
    if (player.levels.length > 0) player.startLoad();
    else player.loadSource(src);
  };
  player.on(kit.Events.DESTROYING, () => end.abort());
  player.on(kit.Events.ERROR, (_name, { fatal, type, response }) => {
    if (!fatal || type !== kit.ErrorTypes.NETWORK_ERROR || isRefusal(response?.code)) return;
    loadLater().catch(() => {
      // The film has left the page.
    });
  });
  player.loadSource(src);
  player.attachMedia(film);
  return player;
}
