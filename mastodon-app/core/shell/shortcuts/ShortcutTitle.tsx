import { useEffect, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { nullIfMissing } from "../../api/isMissing.ts";
import { t } from "../../i18n/t.ts";
import { states } from "../../state/states.ts";
import type { FetchedTitle, ShortcutInfo } from "./shortcutTypes.ts";

/** A text on its way; the one before stays until it comes, or when it never does. */
function FetchedText({ fetchText, gone }: FetchedTitle) {
  const { listChanges } = useSnapshot(states);
  const [arrived, setArrived] = useState<string | null>();

  useEffect(() => {
    let isWanted = true;
    nullIfMissing(fetchText()).then(
      (text) => isWanted && setArrived(text),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [listChanges]);

  return <>{arrived === null ? t(gone) : arrived}</>;
}

interface ShortcutTitleProps {
  /** Of one shortcut: another one needs another `key`. */
  title: ShortcutInfo["title"];
}

export function ShortcutTitle({ title }: ShortcutTitleProps) {
  if (typeof title === "string") return <>{t(title)}</>;
  return "text" in title ? <>{title.text}</> : <FetchedText {...title} />;
}
