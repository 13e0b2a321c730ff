import type { ComponentType } from "preact";
import { lazyScreen } from "../lazyScreen.tsx";
import { FailedSheet } from "./FailedSheet.tsx";

/** `lazyScreen` for what lies in a `ModalSheet`: what could not be fetched can be closed, too. */
export const lazySheet = <Props extends { onClose?: () => void }>(
  load: () => Promise<ComponentType<Props>>,
) =>
  lazyScreen<Props>(load, undefined, ({ onClose }, onRetry) => (
    <FailedSheet onRetry={onRetry} onClose={onClose && (() => onClose())} />
  ));
