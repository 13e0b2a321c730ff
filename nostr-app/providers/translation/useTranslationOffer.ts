import { useEffect, useMemo, useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { createStore } from "../../services/util/store.ts";

type Detector = typeof import("../../services/language/detectLanguage.ts");

const detector = createStore<{ detectLanguage?: Detector["detectLanguage"] }>({});
let loading: Promise<void> | undefined;

async function load(): Promise<void> {
  // The first notes and their pictures go before it.
  await new Promise<void>(runWhenIdle);
  const { detectLanguage } = await fetchCode(() => import("../../services/language/detectLanguage.ts"));
  detector.set({ detectLanguage });
}

function loadDetector(): void {
  if (loading) return;
  loading = load().catch(() => {
    // The next text that is drawn tries again.
    loading = undefined;
  });
}

/** Whether a text seems to be in another language than the interface. */
export function useTranslationOffer(text?: string): boolean {
  const language = useSyncExternalStore(listenLanguage, getLanguage);
  const { detectLanguage } = useSyncExternalStore(detector.listen, detector.get);
  useEffect(loadDetector, []);
  return useMemo(() => {
    const guess = detectLanguage?.(text, language);
    return Boolean(guess) && (guess === "und" || !language.startsWith(guess ?? ""));
  }, [detectLanguage, text, language]);
}
