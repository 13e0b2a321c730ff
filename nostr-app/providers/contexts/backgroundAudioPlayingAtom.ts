import { atom } from "jotai";

/** Whether the mini player is on view, which what floats above the page makes room for. */
export const backgroundAudioPlayingAtom = atom(false);
