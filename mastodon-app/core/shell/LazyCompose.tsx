import type { ComponentType } from "preact";
import { useEffect, useErrorBoundary, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { CodeLoader } from "../kit/CodeLoader.tsx";
import { FailedSheet } from "../kit/sheets/FailedSheet.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { useCloseWatcher } from "../kit/sheets/useCloseWatcher.ts";
import type { ComposeProps } from "../start/sheets.ts";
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

/** Stands where the composer will, and can be closed like it. */
function ComingComposer({ onClose }: { onClose: () => void }) {
  useCloseWatcher(onClose);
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

  if (error) return <FailedSheet onRetry={retry} onClose={() => props.onClose()} />;
  const { code: Loaded } = composer;
  return Loaded ? <Loaded {...props} /> : <ComingComposer onClose={() => props.onClose()} />;
}
