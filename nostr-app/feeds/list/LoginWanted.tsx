import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "./feedList.css";

/** Stands in place of a feed that its relay shows only to people it knows. */
export function LoginWanted() {
  const t = useMessages();
  const { startLogin } = useNostr();
  return (
    <div className="feed-end">
      <h2>{t("This relay needs a login")}</h2>
      <Button onClick={startLogin}>{t("Login")}</Button>
    </div>
  );
}
