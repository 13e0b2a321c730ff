/*
 * Draws a card with a tab bar, a loading bar, two user placeholders and an avatar that has only
 * its fallback letter. The chosen tab is the only state here: Tabs gets it as a value and reports
 * a change through setTab, while refreshing and customizing do nothing.
 */
import { useState } from "react";
import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { AvatarFallback, AvatarRoot } from "../../ui/avatars/Avatar.tsx";
import { LoadingBar } from "../../ui/LoadingBar.tsx";
import { RefreshButton } from "../../ui/navigation/RefreshButton.tsx";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import { Row, Sample } from "./Sample.tsx";

/**
 * The const assertion keeps each value a literal type, so the state below takes just these four
 * strings. With plain strings, a misspelt tab would still compile.
 */
const TABS = [
  { value: "notes", label: "Notes" },
  { value: "replies", label: "Replies", count: 14 },
  { value: "reactions", label: "Reactions", count: 120 },
  { value: "zaps", label: "Zaps", dot: true },
] as const;

export function ListSamples() {
  const [tab, setTab] = useState<(typeof TABS)[number]["value"]>("notes");
  return (
    <Sample title="Lists">
      <div className="kit-tabs">
        <Tabs
          tabs={TABS}
          value={tab}
          onTabChange={setTab}
          onCustomize={() => {}}
          options={<RefreshButton onClick={() => {}} />}
        />
        <LoadingBar />
        <UserItemSkeleton />
        <UserItemSkeleton hideFollowButton />
      </div>
      <Row>
        <AvatarRoot>
          <AvatarFallback>E</AvatarFallback>
        </AvatarRoot>
        <RefreshButton loading onClick={() => {}} />
      </Row>
    </Sample>
  );
}
