import { useEffect, useState } from "react";
import { copyText } from "../../providers/copyText.ts";

/** Copies texts, and says for a moment that it worked: only once the clipboard has taken the text. */
export function useCopied(shownForMs = 2000): {
  isCopied: boolean;
  copy: (text: string) => Promise<boolean>;
} {
  const [isCopied, setIsCopied] = useState(false);

  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), shownForMs);
    return () => clearTimeout(timer);
  }, [isCopied, shownForMs]);

  return {
    isCopied,
    copy: async (text) => {
      const hasWorked = await copyText(text);
      if (hasWorked) setIsCopied(true);
      return hasWorked;
    },
  };
}
