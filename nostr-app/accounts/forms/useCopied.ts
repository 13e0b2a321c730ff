import { useEffect, useState } from "react";
import { copyText } from "../../services/util/copyText.ts";

const SHOWN_FOR_MS = 2000;

/** Copies texts, and says for a moment that it worked: only once the clipboard has taken the text. */
export function useCopied(): { isCopied: boolean; copy: (text: string) => Promise<boolean> } {
  const [copiedAt, setCopiedAt] = useState(0);

  useEffect(() => {
    if (!copiedAt) return;
    const timer = setTimeout(() => setCopiedAt(0), SHOWN_FOR_MS);
    return () => clearTimeout(timer);
  }, [copiedAt]);

  return {
    isCopied: copiedAt > 0,
    copy: async (text) => {
      const hasWorked = await copyText(text);
      if (hasWorked) setCopiedAt(performance.now());
      return hasWorked;
    },
  };
}
