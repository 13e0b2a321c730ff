import { useEffect, useMemo, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { states } from "../../state/states.ts";
import type { ShortcutInfo } from "./shortcutTypes.ts";

/** A text that may still be on its way; the one before stays until it comes, or when it never does. */
function AsyncText({ children }: { children: string | Promise<string> }) {
  const [arrived, setArrived] = useState<string>();

  useEffect(() => {
    if (typeof children === "string") return;
    let isWanted = true;
    children.then(
      (text) => isWanted && setArrived(text),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [children]);

  return typeof children === "string" ? children : arrived;
}

interface ShortcutTitleProps {
  /** Of one shortcut: another one needs another `key`. */
  title: ShortcutInfo["title"];
}

export function ShortcutTitle({ title }: ShortcutTitleProps) {
  const { listChanges } = useSnapshot(states);
  const fetched = useMemo(
    () => (typeof title === "object" && "fetchText" in title ? title.fetchText() : ""),
    [listChanges],
  );
  if (typeof title === "string") return t(title);
  return <AsyncText>{"text" in title ? title.text : fetched}</AsyncText>;
}
