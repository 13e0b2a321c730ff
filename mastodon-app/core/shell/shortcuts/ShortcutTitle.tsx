import { useEffect, useState } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import type { ShortcutInfo } from "./shortcutTypes.ts";

/** A text that may still be on its way; nothing until it comes, or when it never does. */
export function AsyncText({ children }: { children: string | Promise<string> }) {
  const [arrived, setArrived] = useState<{ from: Promise<string>; text: string }>();

  useEffect(() => {
    if (typeof children === "string") return;
    let isWanted = true;
    children.then(
      (text) => isWanted && setArrived({ from: children, text }),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [children]);

  if (typeof children === "string") return children;
  return arrived?.from === children ? arrived.text : null;
}

export function ShortcutTitle({ title }: Pick<ShortcutInfo, "title">) {
  return typeof title === "string" ? t(title) : <AsyncText>{title.text}</AsyncText>;
}
