import { useEffect, useState } from "react";
import { parseJson } from "../../services/settings/formats.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

/**
 * What is typed into a form. It waits in the tab until it is saved or discarded, also when the page closes or the phone
 * puts it away. `isFromBefore` says that the form began with it: where that can be overlooked, `UnsavedNotice` tells.
 */
export function useUnsavedForm<T>(name: string, read: (kept: unknown) => T | undefined, begin: () => T) {
  const [key] = useState(`unsaved ${name}`);
  const [{ form, settled, isFromBefore }, setState] = useState(() => {
    const kept = read(parseJson(tabStore.read(key)));
    const first = kept ?? begin();
    return { form: first, settled: first, isFromBefore: kept !== undefined };
  });
  useEffect(() => {
    // The key or press that has changed it is answered first.
    if (form !== settled) setTimeout(() => tabStore.write(key, JSON.stringify(form)));
  }, [key, form, settled]);

  return {
    form,
    isFromBefore,
    change: (step: (form: T) => T) => setState((state) => ({ ...state, form: step(state.form) })),
    /** The user has saved the form or lets go of it: from here on `next` is what needs no keeping. */
    settle(next: T): void {
      tabStore.remove(key);
      setState({ form: next, settled: next, isFromBefore: false });
    },
  };
}
