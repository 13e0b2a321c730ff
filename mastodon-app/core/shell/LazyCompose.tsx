import type { ComponentType } from "preact";
import { useEffect, useErrorBoundary, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { CodeLoader } from "../kit/CodeLoader.tsx";
import { FailedSheet } from "../kit/sheets/FailedSheet.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { useCloseWatcher } from "../kit/sheets/useCloseWatcher.ts";
import type { ComposeProps } from "../start/sheets.ts";
import { askUntilBack } from "../util/leftPage.ts";
import { noteCode } from "../util/missingCode.ts";

type Composer = ComponentType<ComposeProps>;

let load: (() => Promise<Composer>) | undefined;
let loading: Promise<Composer> | undefined;
let loaded: Composer | undefined;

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

/** A load that fails is not kept: the next opening tries again. */
function getComposer(): Promise<Composer> {
  loading ??= askUntilBack(fetchComposer).then(
    (composer) => {
      loaded = composer;
      noteCode(getComposer, false);
      return composer;
    },
    (error: unknown) => {
      loading = undefined;
      noteCode(getComposer, true);
      throw error;
    },
  );
  return loading;
}

/** Opening the composer later is then instant. */
export function preloadCompose(): void {
  if (load) void getComposer().catch(() => {});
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
  const [isReady, setReady] = useState(Boolean(loaded));
  // Nothing else would close its sheet.
  const [error, retry] = useErrorBoundary((thrown) => console.error("[composer]", thrown));

  useEffect(() => {
    if (isReady) return;
    let isWanted = true;
    getComposer().then(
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
  const Loaded = loaded;
  return Loaded ? <Loaded {...props} /> : <ComingComposer onClose={() => props.onClose()} />;
}
