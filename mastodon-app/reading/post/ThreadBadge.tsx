import { createContext } from "preact";
import { useContext } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";

/** How many posts the thread has that its author wrote on their own; 0 where nobody counted. */
export const ThreadCountContext = createContext(0);

export interface ThreadBadgeProps {
  /** Position in the thread, from 1 */
  index?: number;
  showIcon?: boolean;
  showText?: boolean;
}

export function ThreadBadge({ index = 0, showIcon, showText }: ThreadBadgeProps) {
  const total = useContext(ThreadCountContext);
  const place = index > 0 ? `${index}/${total > 0 ? total : "X"}` : "";
  const text = () => {
    if (!place) return t("Thread");
    return total > 0 ? t("Thread {index}/{total}", { index, total }) : t("Thread {index}/X", { index });
  };
  return (
    <span class="thread-badge">
      {(showIcon || (!place && !showText)) && (
        <Icon icon="thread" size="s" alt={showText ? "" : t("Thread")} />
      )}{" "}
      {showText ? text() : place}
    </span>
  );
}
