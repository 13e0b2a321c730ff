import { formatDuration } from "./mediaKind.ts";

const PROGRESS_SECONDS = 5;

interface PlayerEvent {
  currentTarget: HTMLVideoElement;
}

/** Tells the box of a short film how far it has come. */
export function showProgress({ currentTarget: player }: PlayerEvent): void {
  if (!(player.duration > PROGRESS_SECONDS)) return;
  const percent = Math.floor((player.currentTime / player.duration) * 100);
  player.closest<HTMLElement>(".media-gif")?.style.setProperty("--progress", `${percent}%`);
}

/** Some servers don't say how long a film is; the file does. */
export function showDuration({ currentTarget: player }: PlayerEvent): void {
  const duration = formatDuration(Number.isFinite(player.duration) ? player.duration : 0);
  const box = player.closest<HTMLElement>(".media-video");
  if (box && duration && !box.dataset.formattedDuration) box.dataset.formattedDuration = duration;
}

interface BoxEvent {
  currentTarget: HTMLElement;
}

/** A short film plays while its box is pointed at or has the focus. */
export const playInBox = ({ currentTarget }: BoxEvent): void =>
  void currentTarget
    .querySelector("video")
    ?.play()
    .catch(() => {});

export const pauseInBox = ({ currentTarget }: BoxEvent): void =>
  currentTarget.querySelector("video")?.pause();
