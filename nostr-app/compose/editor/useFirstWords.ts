import { useState } from "react";

/** By what they were written for. They outlive the window: it may close before the editor's code has come. */
const waitingWords = new Map<string, string>();

export interface FirstWordsState {
  text: string;
  write: (text: string) => void;
  /** The editor has them now. */
  handOver: () => void;
}

/** What somebody writes before the editor is there. It waits for the next window until the editor has taken it. */
export function useFirstWords(purpose: string): FirstWordsState {
  const [key] = useState(purpose);
  const [text, setText] = useState(() => waitingWords.get(key) ?? "");
  return {
    text,
    write(next: string): void {
      waitingWords.set(key, next);
      setText(next);
    },
    handOver: () => void waitingWords.delete(key),
  };
}
