import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { hasJustComeToFront } from "../../ui/controls/repeatedPress.ts";
import "./feedList.css";

/** Stands in place of a feed that its relay shows only to people it knows. The press lets it know who reads. */
export function LoginWanted({ reload }: { reload: () => void }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  return (
    <div className="feed-end">
      <h2>{t("This relay needs a login")}</h2>
      <Button onClick={() => hasJustComeToFront() || checkLogin(reload)}>{t("Login")}</Button>
    </div>
  );
}
