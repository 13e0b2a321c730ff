import { RotateCcw } from "lucide-react";
import { type Ref, useId } from "react";
import { ExpressionPickerPopover } from "../../../compose/emoji/ExpressionPicker.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useUserTrust } from "../../../providers/contexts/UserTrustContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import {
  MediaAutoLoadPolicy,
  NsfwDisplayPolicy,
  TrustScoreFilterId,
} from "../../../services/constants/policies.ts";
import { localStorageService } from "../../../services/singletons.ts";
import { supportsConnectionType } from "../../../services/util/browser.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Slider } from "../../../ui/controls/Slider.tsx";
import { Emoji } from "../../../ui/emoji/Emoji.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { useStored } from "../../../ui/navigation/useStored.ts";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { LanguageRow } from "../LanguageRow.tsx";
import { SelectRow } from "../SelectRow.tsx";
import { SwitchRow } from "../SwitchRow.tsx";
import { MutedWordsEditor } from "./MutedWordsEditor.tsx";
import "./GeneralSettingsPage.css";

interface GeneralSettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** How this device shows notes, whoever is logged in. Every change holds at once. */
export function GeneralSettingsPage(props: GeneralSettingsPageProps) {
  const t = useMessages();
  return (
    <SecondaryPageLayout {...props} title={t("General")}>
      <SettingsPageContainer>
        <SettingsSection title={t("Language")}>
          <LanguageRow />
        </SettingsSection>
        <MediaSection />
        <ContentFilteringSection />
        <ReactionsSection />
        <NotificationsSection />
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

function MediaSection() {
  const t = useMessages();
  const policy = useContentPolicy();
  const { showLinkPreviews, updateShowLinkPreviews } = useUserPreferences();
  return (
    <SettingsSection title={t("Media")}>
      <SelectRow
        id="media-auto-load-policy"
        title={t("Auto-load media")}
        value={policy.mediaAutoLoadPolicy}
        options={[
          [MediaAutoLoadPolicy.ALWAYS, t("Always")],
          ...(supportsConnectionType() ? [[MediaAutoLoadPolicy.WIFI_ONLY, t("Wi-Fi only")] as const] : []),
          [MediaAutoLoadPolicy.NEVER, t("Never")],
        ]}
        onChange={policy.setMediaAutoLoadPolicy}
      />
      <SwitchRow
        id="show-link-previews"
        title={t("Link previews")}
        description={t("Show previews for links in notes")}
        isOn={showLinkPreviews}
        onChange={updateShowLinkPreviews}
      />
      <SwitchRow
        id="autoplay"
        title={t("Autoplay")}
        description={t("Enable video autoplay on this device")}
        isOn={policy.autoplay}
        onChange={policy.setAutoplay}
      />
      <SwitchRow
        id="video-loop"
        title={t("Video loop")}
        description={t("Automatically replay videos when they end")}
        isOn={policy.videoLoop}
        onChange={policy.setVideoLoop}
      />
    </SettingsSection>
  );
}

function ContentFilteringSection() {
  const t = useMessages();
  const policy = useContentPolicy();
  return (
    <SettingsSection title={t("Content filtering")}>
      <SwitchRow
        id="hide-content-mentioning-muted-users"
        title={t("Hide content mentioning muted users")}
        isOn={policy.hideContentMentioningMutedUsers}
        onChange={policy.setHideContentMentioningMutedUsers}
      />
      <SelectRow
        id="nsfw-display-policy"
        title={t("NSFW content display")}
        value={policy.nsfwDisplayPolicy}
        options={[
          [NsfwDisplayPolicy.HIDE, t("Hide completely")],
          [NsfwDisplayPolicy.HIDE_CONTENT, t("Show but hide content")],
          [NsfwDisplayPolicy.SHOW, t("Show directly")],
        ]}
        onChange={policy.setNsfwDisplayPolicy}
      />
      <DefaultTrustScoreThresholdRow />
      <MutedWordsEditor />
    </SettingsSection>
  );
}

function DefaultTrustScoreThresholdRow() {
  const t = useMessages();
  const titleId = useId();
  const { minTrustScore, updateMinTrustScore } = useUserTrust();
  return (
    <SettingsRow
      layout="stacked"
      title={
        <span id={titleId}>{t("Default trust score filter threshold ({{n}}%)", { n: minTrustScore })}</span>
      }
    >
      <Slider
        aria-labelledby={titleId}
        min={0}
        max={100}
        step={5}
        value={[minTrustScore]}
        onValueChange={([score = 0]) => updateMinTrustScore(TrustScoreFilterId.DEFAULT, score)}
      />
    </SettingsRow>
  );
}

const LIKE = "+";

function ReactionsSection() {
  const t = useMessages();
  const { quickReaction, updateQuickReaction, quickReactionEmoji, updateQuickReactionEmoji } =
    useUserPreferences();
  return (
    <SettingsSection title={t("Reactions")}>
      <SwitchRow
        id="quick-reaction"
        title={t("Quick reaction")}
        description={t("If enabled, you can react with a single click. Click and hold for more options")}
        isOn={quickReaction}
        onChange={updateQuickReaction}
      />
      {quickReaction && (
        <SettingsRow
          title={t("Quick reaction emoji")}
          control={
            <span className="quick-reaction-emoji">
              <Button
                variant="ghost"
                size="icon"
                title={t("Reset to default")}
                aria-label={t("Reset to default")}
                disabled={quickReactionEmoji === LIKE}
                onClick={() => updateQuickReactionEmoji(LIKE)}
              >
                <RotateCcw aria-hidden />
              </Button>
              <ExpressionPickerPopover
                onEmojiClick={(emoji) => {
                  if (emoji) updateQuickReactionEmoji(emoji);
                }}
              >
                <Button variant="outline" size="icon" aria-label={t("Quick reaction emoji")}>
                  <Emoji emoji={quickReactionEmoji} />
                </Button>
              </ExpressionPickerPopover>
            </span>
          }
        />
      )}
    </SettingsSection>
  );
}

function NotificationsSection() {
  const t = useMessages();
  const [isSyncDisabled, lookAgain] = useStored(localStorageService.getDisableNotificationSync);
  return (
    <SettingsSection title={t("Notifications")}>
      <SwitchRow
        id="disable-notification-sync"
        title={t("Do not sync notification read status")}
        description={t("Only update read status locally without publishing to relays")}
        isOn={isSyncDisabled}
        onChange={(isDisabled) => {
          localStorageService.setDisableNotificationSync(isDisabled);
          lookAgain();
        }}
      />
    </SettingsSection>
  );
}
