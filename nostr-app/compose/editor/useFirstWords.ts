import { useState } from "react";
import { createDeviceStore } from "../../services/settings/deviceStore.ts";

function findTabStorage(): Storage | undefined {
  try {
    return globalThis.sessionStorage;
  } catch {
    return undefined;
  }
}

/** They outlive the window, which may close before the editor's code has come, and the page, which may be reloaded for it. */
const waitingWords = createDeviceStore(findTabStorage());
const getWordsKey = (purpose: string) => `first words ${purpose}`;

export interface FirstWordsState {
  text: string;
  write: (text: string) => void;
  /** The editor has them now. */
  handOver: () => void;
}

/** What somebody writes before the editor is there. It waits for the next window until the editor has taken it. */
export function useFirstWords(purpose: string): FirstWordsState {
  const [key] = useState(() => getWordsKey(purpose));
  const [text, setText] = useState(() => waitingWords.read(key) ?? "");
  return {
    text,
    write(next: string): void {
      waitingWords.write(key, next);
      setText(next);
    },
    handOver: () => waitingWords.remove(key),
  };
}
