/*
 * Draws the tabs under a note, or under a piece of external content, and the list that belongs to
 * the chosen tab. The chosen tab is local state: the tab bar sets it and the body reads it. For a
 * note the counts come from hooks that are keyed by the event, except that of the quotes, which
 * the quote list itself reports upwards. That is why this one list stays mounted while another tab
 * is open. External content gets fewer tabs and no counts, so there each list is mounted only
 * while its tab is chosen.
 */
import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useState } from "react";
import { TrustScoreFilter } from "../../../feeds/tabs/TrustScoreFilter.tsx";
import { useTrustedLikeCount, useTrustedRepostCount } from "../../../notes/stats/useTrustedCount.ts";
import { useZaps } from "../../../notes/zaps/useZaps.ts";
import { useFilteredAllReplies } from "../../../providers/hooks/useFilteredReplies.ts";
import { TrustScoreFilterId } from "../../../services/constants/policies.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import { type TabDescriptor, Tabs } from "../../../ui/navigation/Tabs.tsx";
import { ReplyList } from "../replies/ReplyList.tsx";
import { QuoteList } from "./QuoteList.tsx";
import { ReactionList } from "./ReactionList.tsx";
import { RepostList } from "./RepostList.tsx";
import { ZapList } from "./ZapList.tsx";

type Interaction = "replies" | "zaps" | "reposts" | "reactions" | "quotes";

interface NoteInteractionsProps {
  event: NostrEvent;
  /** Who began the thread. */
  opPubkey: string | undefined;
}

/** What others have done with a note. */
export function NoteInteractions({ event, opPubkey }: NoteInteractionsProps) {
  const key = getEventKey(event);
  const [tab, setTab] = useState<Interaction>("replies");
  // Stays 0 until QuoteList calls `onCountChange`, as no hook here knows the number.
  const [quoteCount, setQuoteCount] = useState(0);
  // SubReplies draws nested answers from this same hook, while the rows of ReplyList come from
  // `useFilteredReplies`. The number on the tab can therefore be larger than that of the top rows.
  const { replies } = useFilteredAllReplies(key);
  // ZapList reads the same hook, so the number on the tab and the rows agree.
  const zapCount = useZaps(key).length;
  const repostCount = useTrustedRepostCount(key);
  const likeCount = useTrustedLikeCount(key);

  const tabs: TabDescriptor<Interaction>[] = [
    { value: "replies", label: "Replies", count: replies.length },
    { value: "zaps", label: "Zaps", count: zapCount },
    { value: "reposts", label: "Reposts", count: repostCount },
    { value: "reactions", label: "Reactions", count: likeCount },
    { value: "quotes", label: "Quotes", count: quoteCount },
  ];
  // Creating these elements mounts nothing: only the one picked by `lists[tab]` enters the tree,
  // and changing tabs unmounts it with its local state. `quotes` is null because its list already
  // stands below; an entry here would mount it twice.
  const lists: Record<Interaction, ReactNode> = {
    replies: <ReplyList stuff={event} opPubkey={opPubkey} />,
    zaps: <ZapList stuffKey={key} />,
    reposts: <RepostList stuffKey={key} />,
    reactions: <ReactionList stuffKey={key} />,
    quotes: null,
  };
  return (
    <>
      <InteractionTabs tabs={tabs} value={tab} onTabChange={setTab} />
      {lists[tab]}
      {/* Its tab tells how many there are before anybody opens it. */}
      <div hidden={tab !== "quotes"}>
        <QuoteList stuff={event} onCountChange={setQuoteCount} />
      </div>
    </>
  );
}

/**
 * Narrows the state as well as the tabs, so that the compiler rejects a tab for which the
 * component below has no list.
 */
type ContentInteraction = Extract<Interaction, "replies" | "reactions" | "quotes">;

const EXTERNAL_CONTENT_TABS: readonly TabDescriptor<ContentInteraction>[] = [
  { value: "replies", label: "Replies" },
  { value: "reactions", label: "Reactions" },
  { value: "quotes", label: "Quotes" },
];

/** The same for something outside the network. */
export function ExternalContentInteractions({ externalContent }: { externalContent: string }) {
  const [tab, setTab] = useState<ContentInteraction>("replies");
  return (
    <>
      <InteractionTabs tabs={EXTERNAL_CONTENT_TABS} value={tab} onTabChange={setTab} />
      {tab === "replies" && <ReplyList stuff={externalContent} />}
      {tab === "reactions" && <ReactionList stuffKey={externalContent} />}
      {tab === "quotes" && <QuoteList stuff={externalContent} />}
    </>
  );
}

interface InteractionTabsProps<Value extends string> {
  tabs: readonly TabDescriptor<Value>[];
  value: Value;
  onTabChange: (value: Value) => void;
}

function InteractionTabs<Value extends string>(props: InteractionTabsProps<Value>) {
  // The filter reports here when it opens or closes, and the tab bar gets it as `active`. It is
  // kept apart from the chosen tab, so opening the filter changes no list.
  const [isTrustOpen, setIsTrustOpen] = useState(false);
  return (
    <Tabs
      {...props}
      active={isTrustOpen}
      options={<TrustScoreFilter filterId={TrustScoreFilterId.INTERACTIONS} onOpenChange={setIsTrustOpen} />}
    />
  );
}
