/*
 * Draws one row per public key through StepwiseList, which is mounted only when there is somebody
 * to show; an empty array gets a single line with a count of zero instead.
 */
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import "../../ui/lists/listEnd.css";
import "./PubkeyList.css";

/** People, a few more each time the reader comes to the end. */
export function PubkeyList({ pubkeys }: { pubkeys: string[] }) {
  const t = useMessages();
  if (pubkeys.length === 0) return <p className="list-end">{t("n users", { count: 0 })}</p>;
  return (
    <div className="pubkey-list">
      <StepwiseList
        items={pubkeys}
        getKey={(pubkey) => pubkey}
        row={(pubkey) => <UserItem userId={pubkey} />}
      />
    </div>
  );
}
