/*
 * Keeps a copy of the desktop shell's update state and offers it with actions that pass the user's
 * wishes to the shell. The state comes from the shell's messages, from its answer when the
 * provider mounts, and from the answers to `check` and `setAutoUpdate`. Without a desktop bridge
 * the default state stays and the actions do nothing.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { lookupMessage } from "../i18n/lookupMessage.ts";
import { getDesktopBridge } from "../services/desktop/desktopBridge.ts";
import { DEFAULT_UPDATER_STATE, type UpdaterState } from "../services/desktop/updaterState.ts";
import { UpdaterContext, type UpdaterValue } from "./contexts/UpdaterContext.ts";
import { toast } from "./toast.ts";

/** Mirrors how far the desktop shell is with updating itself. */
export function UpdaterProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(DEFAULT_UPDATER_STATE);
  const update = getDesktopBridge()?.update;

  useEffect(() => {
    if (!update) return;
    let isCurrent = true;
    // What the shell tells meanwhile is newer than the answer.
    let hasNews = false;
    // Listens before it asks, so that no message is missed while the answer is on its way.
    const stop = update.onState((news) => {
      hasNews = true;
      setState(news);
    });
    // An answer that comes after a message or after the clean-up is dropped. A failure is only
    // logged, and the state stays as it is.
    update.getState().then(
      (answer) => isCurrent && !hasNews && setState(answer),
      (error: unknown) => console.error("[updater] failed to read the state:", error),
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [update]);

  useFailureToast(state);

  const value = useMemo(() => ({ state, ...createActions(setState) }), [state]);
  return <UpdaterContext value={value}>{children}</UpdaterContext>;
}

function createActions(setState: (state: UpdaterState) => void): Omit<UpdaterValue, "state"> {
  // Without a bridge there is no answer, and the state is left alone.
  const show = (answer: UpdaterState | undefined) => answer && setState(answer);
  return {
    check: async () => void show(await getDesktopBridge()?.update.check()),
    setAutoUpdate: async (isEnabled) => void show(await getDesktopBridge()?.update.setAutoUpdate(isEnabled)),
    // What this call and the next give back isn't shown; their progress comes in through
    // `onState`.
    download: async () => getDesktopBridge()?.update.download(),
    install: async () => getDesktopBridge()?.update.install(),
  };
}

/** One toast for each download that fails, however often the shell says so. */
function useFailureToast({ status, error }: UpdaterState): void {
  // Starts with the status of the first render, so a failure that already stands then brings no
  // toast.
  const previousStatus = useRef(status);
  useEffect(() => {
    const hasFailed = status === "download-error" && previousStatus.current !== status;
    // Kept at each run: a new error text under the same status brings no second toast, but a
    // failure after another status does.
    previousStatus.current = status;
    if (hasFailed) {
      toast.error(lookupMessage("Try again later or check your connection"), { description: error });
    }
  }, [status, error]);
}
