import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SectionHeader } from "../../ui/SectionHeader.tsx";
import { useRecommendedPubkeys } from "./useRecommendedPubkeys.ts";
import "./RecommendedUsers.css";

/** People whom many of the user's followings follow. */
export function RecommendedUsers() {
  const t = useMessages();
  const { pubkeys, shuffle } = useRecommendedPubkeys();
  const [turnCount, setTurnCount] = useState(0);
  if (pubkeys.length === 0) return null;

  function handleShuffle() {
    shuffle();
    setTurnCount(turnCount + 1);
  }
  return (
    <section className="recommended-users">
      <SectionHeader
        title={t("Followed by your follows")}
        action={
          <Button variant="link" size="sm" onClick={handleShuffle}>
            <RefreshCw key={turnCount} data-turns={turnCount > 0 || undefined} aria-hidden />
            {t("Shuffle")}
          </Button>
        }
      />
      {pubkeys.map((pubkey) => (
        <UserItem key={pubkey} userId={pubkey} />
      ))}
    </section>
  );
}
