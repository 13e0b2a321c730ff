import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { Mentions } from "../editor/useMentions.ts";
import { CheckMenuItem, Chooser } from "./Chooser.tsx";

/** Who will hear of the post. The author of the note that is answered can't be left out. */
export function MentionsSelector({ candidates, mentions, parentAuthor, toggle }: Mentions) {
  const t = useMessages();
  const counts = candidates.length > 0 ? ` (${mentions.length}/${candidates.length})` : "";
  return (
    <Chooser
      title={t("Mentions")}
      disabled={candidates.length === 0}
      label={
        <span>
          {t("Mentions")}
          {counts}
        </span>
      }
    >
      {candidates.toReversed().map((pubkey) => (
        <CheckMenuItem
          key={pubkey}
          checked={mentions.includes(pubkey)}
          disabled={pubkey === parentAuthor}
          onCheckedChange={() => toggle(pubkey)}
        >
          <SimpleUserAvatar userId={pubkey} size="small" />
          <SimpleUsername userId={pubkey} />
        </CheckMenuItem>
      ))}
    </Chooser>
  );
}
