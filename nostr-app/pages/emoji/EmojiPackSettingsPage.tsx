/*
 * Shows two views under one title bar, chosen by a single tab state. The first view joins the
 * user's loose emoji and listed sets, and the second is a feed of emoji set events from the
 * default relays. The same state decides whether the title bar has its create button. That button
 * opens the editor through checkLogin, so the push is handed over as an action and not run
 * directly.
 */
import { Plus } from "lucide-react";
import { Emojisets } from "nostr-tools/kinds";
import { useMemo, useState } from "react";
import { NoteList } from "../../feeds/list/NoteList.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toEmojiSetEditor } from "../../services/links.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import type { EmojiPageProps } from "./EmojiEditorPage.tsx";
import { EmojiPackList } from "./EmojiPackList.tsx";
import { MyEmojisSection } from "./MyEmojisSection.tsx";

/**
 * The const assertion keeps the values as literals, from which Tab becomes "my-packs" | "explore".
 * A tab added here widens that type too.
 */
const TABS = [
  { value: "my-packs", label: "My Packs" },
  { value: "explore", label: "Explore" },
] as const;
type Tab = (typeof TABS)[number]["value"];

/** The user's own emoji and sets, and those of others. */
export function EmojiPackSettingsPage(props: EmojiPageProps) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { push } = useSecondaryPage();
  const [tab, setTab] = useState<Tab>("my-packs");
  // With no dependencies the array stays the same one on later renders, so switching tabs doesn't
  // make a new request object.
  const subRequests = useMemo(() => [{ urls: getDefaultRelayUrls(), filter: { kinds: [Emojisets] } }], []);
  const createLabel = t("Create emoji set");
  return (
    <SecondaryPageLayout
      {...props}
      title={t("Emoji Packs")}
      hideTitlebarBottomBorder
      displayScrollToTopButton
      controls={
        tab === "my-packs" && (
          <Button
            variant="ghost"
            size="titlebar-icon"
            title={createLabel}
            aria-label={createLabel}
            onClick={() => checkLogin(() => push(toEmojiSetEditor()))}
          >
            <Plus aria-hidden />
          </Button>
        )
      }
    >
      <Tabs tabs={TABS} value={tab} onTabChange={setTab} />
      {tab === "my-packs" ? (
        <>
          <MyEmojisSection />
          <EmojiPackList />
        </>
      ) : (
        <NoteList subRequests={subRequests} showKinds={[Emojisets]} hideSpam />
      )}
    </SecondaryPageLayout>
  );
}
