import { type ComponentType, useEffect, useReducer } from "react";
import { createPortal } from "react-dom";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { toast } from "../../providers/toast.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { runAfterFirstNotes } from "../../services/util/runAfterFirstNotes.ts";
import { untilLoaded } from "../../services/util/untilLoaded.ts";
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
}

function LazyDialog<Props extends DialogState>({ code, props }: { code: DialogCode<Props>; props: Props }) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const Dialog = code.get();
  if (Dialog) return <Dialog {...props} />;
  return props.isOpen && <PendingDialog load={code.load} onLoad={redraw} onClose={props.onClose} />;
}

interface PendingDialogProps {
  load: () => Promise<void>;
  onLoad: () => void;
  onClose: () => void;
}

function PendingDialog({ load, onLoad, onClose }: PendingDialogProps) {
  const getClose = useLatest(onClose);
  useModalEntry(true, onClose, { reportsRemoval: false });
  useEffect(() => {
    let isWanted = true;
    load().then(
      () => isWanted && onLoad(),
      (error: unknown) => {
        if (!isWanted) return;
        toast.error(getErrorMessages(error).join("\n"));
        getClose()();
      },
    );
    return () => {
      isWanted = false;
    };
  }, [load, onLoad, getClose]);
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Back closes it, too
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className="overlay pending-dialog" onClick={onClose}>
      <Spinner />
    </div>,
    document.body,
  );
}

/** A dialog whose code comes by itself after the first notes. Whoever opens it before sees that it is on its way. */
export function lazyDialog<Props extends DialogState>(
  fetchDialog: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let dialog: ComponentType<Props> | undefined;
  const load = async () => {
    dialog ??= await fetchCode(fetchDialog);
  };
  const code = { get: () => dialog, load };
  runAfterFirstNotes(() => void untilLoaded(load));
  return (props) => <LazyDialog code={code} props={props} />;
}
