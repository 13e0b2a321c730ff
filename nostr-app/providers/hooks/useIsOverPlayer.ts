import { useAtomValue } from "jotai";
import { backgroundAudioPlayingAtom } from "../contexts/backgroundAudioPlayingAtom.ts";
import { useScreenSize } from "../contexts/ScreenSizeContext.ts";

/** Whether the mini player lies on the bottom bar: what floats above the bar must rise then. */
export function useIsOverPlayer(): boolean {
  const { isSmallScreen } = useScreenSize();
  return useAtomValue(backgroundAudioPlayingAtom) && isSmallScreen;
}
