import { useSetAtom } from "jotai";
import { useEffect, useState } from "react";
import { AudioPlayer } from "../../notes/media/AudioPlayer.tsx";
import {
  type BackgroundAudio,
  BackgroundAudioEvent,
  hasMiniPlayerAtom,
  mediaManager,
} from "../../notes/media/mediaManager.ts";

/** The mini player for a sound that goes on while people browse. */
export function BackgroundAudioHost({ className }: { className?: string }) {
  const [audio, setAudio] = useState<BackgroundAudio>();
  const [startCount, setStartCount] = useState(0);
  const setHasMiniPlayer = useSetAtom(hasMiniPlayerAtom);

  useEffect(() => {
    const handlePlay = (event: Event) => {
      if (!(event instanceof BackgroundAudioEvent)) return;
      setAudio(event.detail);
      // The same sound from another place starts anew.
      setStartCount((count) => count + 1);
    };
    const handleStop = () => setAudio(undefined);
    mediaManager.addEventListener("playAudioBackground", handlePlay);
    mediaManager.addEventListener("stopAudioBackground", handleStop);
    setHasMiniPlayer(true);
    return () => {
      mediaManager.removeEventListener("playAudioBackground", handlePlay);
      mediaManager.removeEventListener("stopAudioBackground", handleStop);
      // The player goes with its host, and nothing floats above the page any more.
      mediaManager.stopAudioBackground();
      setHasMiniPlayer(false);
    };
  }, [setHasMiniPlayer]);

  if (!audio) return null;
  return (
    <AudioPlayer
      key={startCount}
      src={audio.src}
      pubkey={audio.pubkey}
      startTime={audio.time}
      autoPlay
      isMinimized
      className={className}
    />
  );
}
