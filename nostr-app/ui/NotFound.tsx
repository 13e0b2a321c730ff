import { useMessages } from "../providers/hooks/useMessages.ts";
import "./NotFound.css";

/** What an address leads to that means nothing. */
export function NotFound() {
  const t = useMessages();
  return (
    <div className="not-found">
      <p>{t("Lost in the void")} 🌌</p>
      <p>(404)</p>
    </div>
  );
}
