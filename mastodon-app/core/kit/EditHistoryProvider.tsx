import type { ComponentChildren } from "preact";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { clientApi } from "../api/clients.ts";
import { LatestRun } from "../util/latestRun.ts";
import { EditHistoryContext, type StatusEdit } from "./editHistory.ts";
import { tellFailure } from "./toasts/tellFailure.ts";
import { withViewTransition } from "./view/withViewTransition.ts";

interface Shown {
  /** The post whose version it is; nothing while the mode is off */
  of?: string;
  index: number;
}

const OFF: Shown = { index: 0 };

export interface EditHistoryProviderProps {
  statusID: string;
  children?: ComponentChildren;
}

/** Lets what it wraps page through the versions of a post. */
export function EditHistoryProvider({ statusID, children }: EditHistoryProviderProps) {
  const versions = useRef<StatusEdit[]>([]);
  const [shown, setShown] = useState(OFF);

  const { close, actions } = useMemo(() => {
    const runs = new LatestRun();
    // A view transition draws later; two quick steps must still be two.
    let index = 0;

    function show(next: number) {
      const wanted = Math.min(Math.max(next, 0), Math.max(versions.current.length - 1, 0));
      if (wanted === index) return;
      index = wanted;
      withViewTransition(() => setShown((now) => ({ ...now, index: wanted })));
    }

    function exitEditHistory() {
      versions.current = [];
      index = 0;
      setShown(OFF);
    }

    async function initEditHistory() {
      try {
        const history = await runs.run(async () =>
          clientApi().masto.v1.statuses.$select(statusID).history.list(),
        );
        if (!history) return;
        versions.current = [...history].sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt));
        index = 0;
        setShown({ of: statusID, index: 0 });
      } catch (error) {
        tellFailure(error);
        setShown(OFF);
      }
    }

    /** An answer that is still on its way belongs to this post alone. */
    function close() {
      runs.close();
      exitEditHistory();
    }

    return {
      close,
      actions: {
        initEditHistory,
        exitEditHistory,
        prevEditedAt: () => show(index + 1),
        nextEditedAt: () => show(index - 1),
      },
    };
  }, [statusID]);

  // The next post doesn't open in the history of the one before.
  useEffect(() => close, [close]);

  const value = useMemo(
    () => ({
      ...actions,
      statusID,
      editHistoryRef: versions,
      editHistoryMode: shown.of === statusID,
      editedAtIndex: shown.index,
    }),
    [actions, statusID, shown],
  );
  return <EditHistoryContext.Provider value={value}>{children}</EditHistoryContext.Provider>;
}
