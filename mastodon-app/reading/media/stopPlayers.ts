import { attempt } from "../../core/util/attempt.ts";

/** Stops what a removed player would go on fetching. */
export function stopPlayers(item: HTMLElement | null): void {
  const players = item?.querySelectorAll<HTMLMediaElement>("video, audio") ?? [];
  for (const player of players) {
    player.pause();
    player.removeAttribute("src");
    player.load();
  }
  if (players.length > 0) attempt(() => (navigator.mediaSession.playbackState = "none"));
}
