import { UserItem } from "../../notes/people/UserItem.tsx";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import "./PubkeyList.css";

interface PubkeyListProps {
  pubkeys: string[];
}

/** People, a few more each time the reader comes to the end. */
export const PubkeyList = ({ pubkeys }: PubkeyListProps) => (
  <div className="pubkey-list">
    <StepwiseList
      items={pubkeys}
      getKey={(pubkey) => pubkey}
      row={(pubkey) => <UserItem userId={pubkey} />}
    />
  </div>
);
