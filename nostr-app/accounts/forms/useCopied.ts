import { useEffect, useState } from "react";
import { copyText } from "../../services/util/copyText.ts";

/** Copies texts, and says for a moment that it worked: only once the clipboard has taken the text. */
export function useCopied(shownForMs = 2000): {
  isCopied: boolean;
  copy: (text: string) => Promise<boolean>;
} {
  const [copiedAt, setCopiedAt] = useState(0);

  useEffect(() => {
    if (!copiedAt) return;
    const timer = setTimeout(() => setCopiedAt(0), shownForMs);
    return () => clearTimeout(timer);
  }, [copiedAt, shownForMs]);

  return {
    isCopied: copiedAt > 0,
    copy: async (text) => {
      const hasWorked = await copyText(text);
      if (hasWorked) setCopiedAt(performance.now());
      return hasWorked;
    },
  };
}
