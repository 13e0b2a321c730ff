export const canSpeak = "speechSynthesis" in window;

/** Reads a text aloud, in place of what is being read. */
export function speak(text: string, lang?: string | null): void {
  if (!canSpeak) return;
  try {
    speechSynthesis.cancel();
    const utterance = new SpeechSynthesisUtterance(text);
    if (lang) utterance.lang = lang;
    utterance.onerror = ({ error }) => {
      // Being stopped is no failure.
      if (error !== "interrupted" && error !== "canceled") alert(error);
    };
    speechSynthesis.speak(utterance);
  } catch (error) {
    alert(error);
  }
}
