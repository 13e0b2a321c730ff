import type { ComponentChildren } from "preact";
import { useEffect, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import "./LongWait.css";

const PATIENCE_MS = 15_000;

/**
 * Says, beside what stands for something that is on its way, when that takes long, and shows then what can be done about
 * it. The request goes on.
 */
export function LongWait({ children }: { children?: ComponentChildren }) {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <span class="long-wait" role="status">
      {isLong && t("The server hasn't answered yet.")}
      {isLong && children}
    </span>
  );
}
