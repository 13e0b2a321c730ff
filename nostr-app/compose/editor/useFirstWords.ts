import { useState } from "react";
import { tabStore } from "../../services/settings/tabStore.ts";
import { endPlaceholders } from "../uploads/uploadPlaceholders.ts";

const getWordsKey = (purpose: string) => `first words ${purpose}`;

export interface FirstWordsState {
  text: string;
  /** Pictures and films that the text has placeholders for. The editor uploads them. */
  files: readonly File[];
  write: (text: string, addedFiles?: File[]) => void;
  /** The editor has them now. */
  handOver: () => void;
}

/** What somebody writes before the editor is there. It waits for the next window until the editor has taken it. */
export function useFirstWords(purpose: string): FirstWordsState {
  const [key] = useState(() => getWordsKey(purpose));
  const [text, setText] = useState(() => endPlaceholders(tabStore.read(key) ?? ""));
  const [files, setFiles] = useState<File[]>([]);
  return {
    text,
    files,
    write(next, addedFiles = []): void {
      tabStore.write(key, next);
      setText(next);
      if (addedFiles.length > 0) setFiles((all) => [...all, ...addedFiles]);
    },
    handOver: () => tabStore.remove(key),
  };
}
