import { Hash, type LucideIcon, MessageCircle, Search, Server, StickyNote, Terminal } from "lucide-react";
import type { ReactNode } from "react";
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SearchQuery, SearchType } from "./searchSuggestions.ts";

interface SearchSuggestionItemProps {
  id: string;
  query: SearchQuery;
  isSelected: boolean;
  onClick: () => void;
}

/** One row of the list under the search box. */
export const SearchSuggestionItem = ({ id, query, isSelected, onClick }: SearchSuggestionItemProps) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the search box has the focus and the keys
  <div
    ref={(row) => {
      if (isSelected) row?.scrollIntoView({ block: "nearest" });
    }}
    id={id}
    className="search-suggestion"
    role="option"
    aria-selected={isSelected}
    onClick={onClick}
  >
    <SuggestionContent query={query} />
  </div>
);

const LOOKS: Record<Exclude<SearchType, "profile" | "profiles">, { icon: LucideIcon; text: string }> = {
  nak: { icon: Terminal, text: "" },
  note: { icon: StickyNote, text: "Go to note" },
  notes: { icon: Search, text: "Search for notes" },
  hashtag: { icon: Hash, text: "Search for hashtag" },
  relay: { icon: Server, text: "Go to relay" },
  externalContent: { icon: MessageCircle, text: "View discussions about this" },
};

function SuggestionContent({ query: { type, search } }: { query: SearchQuery }): ReactNode {
  const t = useMessages();
  if (type === "profile") return <UserItem userId={search} showFollowingBadge hideFollowButton isPlain />;
  if (type === "profiles") return <strong className="search-suggestion-more">{t("Show more...")}</strong>;
  const { icon: Icon, text } = LOOKS[type];
  return (
    <>
      <span className="search-suggestion-icon">
        <Icon aria-hidden />
      </span>
      <span className="search-suggestion-text">
        {type === "nak" ? (
          <strong>REQ</strong>
        ) : (
          <span dir="auto" data-code={type === "note" || undefined}>
            {type === "hashtag" ? `#${search}` : search}
          </span>
        )}
        <small>{type === "nak" ? search : t(text)}</small>
      </span>
    </>
  );
}
