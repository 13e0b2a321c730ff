import { type ComponentType, type MouseEvent, type ReactNode, useEffect, useReducer } from "react";
import { createPortal } from "react-dom";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { toast } from "../../providers/toast.ts";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { isComposing } from "../../services/util/isComposing.ts";
import { runAfterFirstNotes } from "../../services/util/runAfterFirstNotes.ts";
import { isRepeatedPress } from "../controls/repeatedPress.ts";
import { Spinner } from "../Spinner.tsx";
import { useModalEntry } from "./useModalEntry.ts";
import "./Overlay.css";
import "./lazyDialog.css";

interface DialogState {
  isOpen: boolean;
  onClose: () => void;
}

interface DialogCode<Props> {
  get: () => ComponentType<Props> | undefined;
  load: () => Promise<void>;
  Placeholder: ComponentType<Props>;
}

function LazyDialog<Props extends DialogState>({ code, props }: { code: DialogCode<Props>; props: Props }) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const Dialog = code.get();
  if (Dialog) return <Dialog {...props} />;
  if (!props.isOpen) return null;
  return (
    <PendingDialog load={code.load} onLoad={redraw} onClose={props.onClose}>
      <code.Placeholder {...props} />
    </PendingDialog>
  );
}

interface PendingDialogProps {
  load: () => Promise<void>;
  onLoad: () => void;
  onClose: () => void;
  children: ReactNode;
}

function PendingDialog({ load, onLoad, onClose, children }: PendingDialogProps) {
  const getClose = useLatest(onClose);
  useModalEntry(true, onClose, { reportsRemoval: false });
  useEffect(() => {
    let isWanted = true;
    load().then(
      () => isWanted && onLoad(),
      (error: unknown) => {
        if (!isWanted) return;
        // The next press tries again. Some browsers remember a file that could not be fetched until the page is reloaded.
        const reload = { label: lookupMessage("Retry"), onClick: () => location.reload() };
        toast.error(getErrorMessages(error).join("\n"), navigator.onLine ? { action: reload } : {});
        getClose()();
      },
    );
    return () => {
      isWanted = false;
    };
  }, [load, onLoad, getClose]);
  useEffect(() => {
    const openedAt = performance.now();
    function handleKey(event: KeyboardEvent) {
      // The press that has opened it arrives here, too.
      if (event.key === "Escape" && event.timeStamp > openedAt && !isComposing(event)) getClose()();
    }
    window.addEventListener("keydown", handleKey);
    return () => window.removeEventListener("keydown", handleKey);
  }, [getClose]);

  function handleClick({ target, currentTarget }: MouseEvent) {
    // The second half of a double click belongs to the button that has opened it.
    if (target === currentTarget && !isRepeatedPress()) onClose();
  }
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Back closes it, too
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className="overlay pending-dialog" onClick={handleClick}>
      {children}
    </div>,
    document.body,
  );
}

/**
 * A dialog whose code comes by itself after the first notes. Whoever opens it before sees that it is on its way, or what
 * can be done meanwhile. `load` is for those who want the code at once.
 */
export function lazyDialog<Props extends DialogState>(
  fetchDialog: () => Promise<ComponentType<Props>>,
  Placeholder: ComponentType<Props> = Spinner,
): ComponentType<Props> & { load: () => Promise<void> } {
  let dialog: ComponentType<Props> | undefined;
  const load = async () => {
    dialog ??= await fetchCode(fetchDialog);
  };
  const code = { get: () => dialog, load, Placeholder };
  runAfterFirstNotes(() => void askUntilAnswered(load));
  return Object.assign((props: Props) => <LazyDialog code={code} props={props} />, { load });
}
