import { Radio } from "lucide-react";
import { useEffect } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { announceFirstNotes } from "../../services/util/firstNotes.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import "./Welcome.css";

/** For who has not chosen a feed yet. */
export function HomeWelcome() {
  const t = useMessages();
  const { navigate } = usePrimaryPage();
  const { checkLogin } = useNostr();
  // No notes will come: what is read meanwhile is time to fetch what the buttons lead to.
  useEffect(announceFirstNotes, []);
  return (
    <div className="welcome">
      <h2>
        <Radio aria-hidden />
        {t("Welcome to Corvane")}
        <Radio aria-hidden />
      </h2>
      <p>
        {t(
          "Corvane is a client focused on browsing relays. Get started by exploring interesting relays or login to view your following feed.",
        )}
      </p>
      <div className="welcome-actions">
        <Button size="lg" onClick={() => navigate("search")}>
          {t("Explore")}
        </Button>
        <Button size="lg" variant="secondary" onClick={() => checkLogin()}>
          {t("Login")}
        </Button>
      </div>
    </div>
  );
}
