import type { MentionNodeAttrs } from "@tiptap/extension-mention";
import { useMemo } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { FollowingBadge } from "../../notes/inline/FollowingBadge.tsx";
import { Nip05 } from "../../notes/people/Nip05.tsx";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatNpub, userIdToPubkey } from "../../services/events/userIds.ts";
import { SuggestionList } from "./SuggestionList.tsx";
import type { SuggestedItems } from "./suggestionPopup.ts";

/** People by their npubs: those whom the user follows come first, then those who are trusted. */
export function MentionList({ ref, items, command }: SuggestedItems<string, MentionNodeAttrs>) {
  const t = useMessages();
  const { followingSet } = useFollowList();
  const { isUserTrusted } = useUserTrust();
  // biome-ignore lint/correctness/useExhaustiveDependencies: who comes to be known later must not move what somebody is choosing from
  const people = useMemo(() => {
    const getRank = (npub: string) => {
      const pubkey = userIdToPubkey(npub);
      if (followingSet.has(pubkey)) return 0;
      return isUserTrusted(pubkey) ? 1 : 2;
    };
    const ranked = items.map((npub) => ({ npub, rank: getRank(npub) }));
    return ranked.toSorted((a, b) => a.rank - b.rank).map(({ npub }) => npub);
  }, [items]);

  return (
    <SuggestionList
      ref={ref}
      label={t("Mentions")}
      items={people}
      getKey={(npub) => npub}
      onPick={(npub) => command({ id: npub, label: formatNpub(npub) })}
    >
      {(npub) => (
        <>
          <SimpleUserAvatar userId={npub} size="medium" />
          <span className="suggestion-person">
            <span className="suggestion-name">
              <SimpleUsername userId={npub} />
              <FollowingBadge userId={npub} />
            </span>
            <Nip05 pubkey={userIdToPubkey(npub)} isPlain />
          </span>
        </>
      )}
    </SuggestionList>
  );
}
MentionList.displayName = "MentionList";
