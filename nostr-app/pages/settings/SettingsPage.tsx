/*
 * Puts the same SettingsMenu into two frames: one as a primary page, the other as a secondary page
 * on the stack. Only layout and title are decided here, so a change to the menu shows in both.
 */
import { Settings } from "lucide-react";
import type { Ref } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { SettingsMenu } from "./SettingsMenu.tsx";

/** Where sidebar and bottom bar lead in one column. */
export function PrimarySettingsPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  return (
    <PrimaryPageLayout
      ref={ref}
      pageName="settings"
      icon={<Settings aria-hidden />}
      title={t("Settings")}
      displayScrollToTopButton
    >
      <SettingsMenu />
    </PrimaryPageLayout>
  );
}

/**
 * What the page gets from outside; both values are handed on to the layout untouched.
 */
interface SettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The same above another page. */
export function SettingsPage(props: SettingsPageProps) {
  // The title stands after the spread props and so would win over one among them.
  const t = useMessages();
  return (
    <SecondaryPageLayout {...props} title={t("Settings")}>
      <SettingsMenu />
    </SecondaryPageLayout>
  );
}
