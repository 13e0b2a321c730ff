import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "../list/feedList.css";

/** Stands where a feed would, while nobody tells what it is made of. */
export function FeedUnreached({ onRetry }: { onRetry: () => void }) {
  const t = useMessages();
  return (
    <div className="feed-end" role="alert">
      <h2>{t("No relay answered")}</h2>
      <p>{t("Try again later or check your connection")}</p>
      <Button onClick={onRetry}>{t("Try again")}</Button>
    </div>
  );
}
