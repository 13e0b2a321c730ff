import { useEffect, useState } from "react";

/** So long a press is still meant for what the window has covered. */
const NOTICED_AFTER_MS = 1000;

/**
 * For a window that opens by itself: whether somebody had the time to see what it asks. `content` is the ref of what stands
 * in it, which may come late.
 */
export function useIsNoticed(subject: object | string | null) {
  const [content, setContent] = useState<Element | null>(null);
  const [noticed, setNoticed] = useState<typeof subject>(null);
  useEffect(() => {
    if (!content) return;
    let timer: ReturnType<typeof setTimeout>;
    const begin = () => {
      clearTimeout(timer);
      if (!document.hidden) timer = setTimeout(() => setNoticed(subject), NOTICED_AFTER_MS);
    };
    begin();
    document.addEventListener("visibilitychange", begin);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("visibilitychange", begin);
      // The next one is another window.
      setNoticed(null);
    };
  }, [subject, content]);
  return { isNoticed: content !== null && noticed === subject, content: setContent };
}
