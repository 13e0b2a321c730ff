import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { type Message, t } from "../../core/i18n/t.ts";
import { CodeLoader } from "../../core/kit/CodeLoader.tsx";
import { FailedPage } from "../../core/kit/FailedScreen.tsx";
import { lazyScreen } from "../../core/kit/lazyScreen.tsx";
import { focusDeck } from "../../core/kit/sheets/focusDeck.ts";
import { DeckHead } from "./DeckHead.tsx";

/** Shorter waits change nothing on the screen. */
const PATIENCE_MS = 200;

/** Lies over the home page, which would else look like what was asked for. */
function ComingPage({ title }: { title: Message }) {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      // The keys wait for the page itself, unless somebody has begun to do something else.
      const { activeElement } = document;
      if (!activeElement || activeElement.matches("body, .deck-container")) focusDeck();
    };
  }, []);
  if (!isSlow) return null;
  return (
    <div class="deck-container" tabIndex={-1}>
      <div class="timeline-deck deck">
        <DeckHead title={<h1>{t(title)}</h1>} isLoading />
        <CodeLoader />
      </div>
    </div>
  );
}

/** A page whose code is fetched when it is first opened. While that takes long, its frame says what is on its way. */
export const lazyPage = <Props extends object>(title: Message, load: () => Promise<ComponentType<Props>>) =>
  lazyScreen(
    load,
    () => <ComingPage title={title} />,
    (_, onRetry) => <FailedPage onRetry={onRetry} />,
  );
