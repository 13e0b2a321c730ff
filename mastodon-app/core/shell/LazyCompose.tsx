import type { ComponentType } from "preact";
import { useContext, useEffect, useErrorBoundary, useLayoutEffect, useRef, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { CodeLoader } from "../kit/CodeLoader.tsx";
import { isTyping } from "../kit/isTyping.ts";
import { FailedSheet } from "../kit/sheets/FailedSheet.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { RestingContext, useCloseWatcher } from "../kit/sheets/useCloseWatcher.ts";
import type { ComposeProps } from "../start/sheets.ts";
import { isComposingKey } from "../util/isComposingKey.ts";
import { lazyCode } from "../util/lazyCode.ts";

type Composer = ComponentType<ComposeProps>;

let load: (() => Promise<Composer>) | undefined;

/** The main module says where the composer comes from. */
export function provideComposer(given: () => Promise<Composer>): void {
  load = given;
}

/** Without one no page offers to answer or to quote. */
export const hasComposer = () => load !== undefined;

async function fetchComposer(): Promise<Composer> {
  if (!load) throw new Error("There is no composer");
  if (!("Segmenter" in Intl)) await import("@formatjs/intl-segmenter/polyfill.js").catch(() => {});
  return load();
}

const composer = lazyCode(fetchComposer, { waitsToBeAsked: true });

/** Opening the composer later is then instant. */
export function preloadCompose(): void {
  if (load) void composer.load().catch(() => {});
}

interface ComingComposerProps {
  onClose: () => void;
  /** Hears what people type on, who don't wait for the field. */
  onType: (change: (text: string) => string) => void;
}

/** Stands where the composer will, and can be closed like it. */
function ComingComposer({ onClose, onType }: ComingComposerProps) {
  useCloseWatcher(onClose);
  const isResting = useContext(RestingContext);
  useLayoutEffect(() => {
    if (isResting) return;
    let hasHeardKey = false;
    function handleKey(event: KeyboardEvent) {
      const { key, target, ctrlKey, metaKey, altKey } = event;
      // The key that has opened the composer may still be held.
      hasHeardKey ||= !event.repeat;
      if (!hasHeardKey) return;
      // With Option, a Mac writes "@" or "[" on many keyboards.
      const isAltCommand = altKey && !/^[^\p{L}\p{N}\s]$/u.test(key);
      const isCommand = (ctrlKey || metaKey || isAltCommand) && !event.getModifierState("AltGraph");
      const isForButton = target instanceof Element && target.closest("button");
      if (isCommand || isForButton || isTyping(event) || isComposingKey(event)) return;
      if (key === "Backspace") onType((text) => text.slice(0, -1));
      else if (key === "Enter") onType((text) => `${text}\n`);
      else if (key.length === 1) onType((text) => text + key);
      else return;
      event.preventDefault();
      event.stopPropagation();
    }
    addEventListener("keydown", handleKey, { capture: true });
    return () => removeEventListener("keydown", handleKey, { capture: true });
  }, [isResting]);
  return (
    <Sheet onClose={onClose}>
      <p class="state">
        <CodeLoader abrupt />
      </p>
    </Sheet>
  );
}

export function LazyCompose(props: ComposeProps) {
  const [isReady, setReady] = useState(Boolean(composer.code));
  // Nothing else would close its sheet.
  const [error, retry] = useErrorBoundary((thrown) => console.error("[composer]", thrown));

  useEffect(() => {
    if (isReady) return;
    let isWanted = true;
    composer.load().then(
      () => isWanted && setReady(true),
      () => {
        if (!isWanted) return;
        alert(t("Unable to load the composer. Please try again."));
        props.onClose();
      },
    );
    return () => {
      isWanted = false;
    };
  }, []);

  const { code: Loaded } = composer;
  const typed = useRef("");
  useLayoutEffect(() => {
    // The composer has put the cursor where writing begins.
    if (!Loaded || !typed.current || !document.activeElement?.matches("textarea")) return;
    document.execCommand("insertText", false, typed.current);
    typed.current = "";
  }, [Loaded]);

  if (error) return <FailedSheet onRetry={retry} onClose={() => props.onClose()} />;
  if (Loaded) return <Loaded {...props} />;
  return (
    <ComingComposer
      onClose={() => props.onClose()}
      onType={(change) => {
        typed.current = change(typed.current);
      }}
    />
  );
}
