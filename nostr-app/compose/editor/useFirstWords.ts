import { useState } from "react";
import { tabStore } from "../../services/settings/tabStore.ts";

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
  const [text, setText] = useState(() => tabStore.read(key) ?? "");
  return {
    text,
    write(next: string): void {
      tabStore.write(key, next);
      setText(next);
    },
    handOver: () => tabStore.remove(key),
  };
}
