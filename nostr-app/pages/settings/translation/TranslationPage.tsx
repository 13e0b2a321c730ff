import type { Ref } from "react";
import { TextField } from "../../../accounts/forms/TextField.tsx";
import { useTranslation } from "../../../providers/contexts/TranslationContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { LanguageRow } from "../LanguageRow.tsx";
import { SelectRow } from "../SelectRow.tsx";
import { CorvaneTranslateAccountPanel } from "./CorvaneTranslateAccountPanel.tsx";
import { CorvaneTranslateAccountProvider } from "./CorvaneTranslateAccountProvider.tsx";
import "./TranslationPage.css";

interface TranslationPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** Into which language notes are translated, and by whom. */
export function TranslationPage(props: TranslationPageProps) {
  const t = useMessages();
  const { config, updateConfig } = useTranslation();
  return (
    <SecondaryPageLayout {...props} title={t("Translation")}>
      <SettingsPageContainer>
        <SettingsSection title={t("Translation")}>
          <LanguageRow />
          <SelectRow
            id="translation-service-select"
            title={t("Service")}
            placeholder={t("Select Translation Service")}
            value={config.service}
            options={[
              ["corvane", "Corvane"],
              ["libre_translate", "LibreTranslate"],
            ]}
            onChange={(service) => updateConfig({ service, server: config.server })}
          />
        </SettingsSection>
        {config.service === "corvane" ? <CorvaneTranslateAccountSection /> : <LibreTranslateSettings />}
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

/** The makers' service. Nothing is asked of it as long as another one translates. */
const CorvaneTranslateAccountSection = () => (
  <CorvaneTranslateAccountProvider>
    <CorvaneTranslateAccountPanel />
  </CorvaneTranslateAccountProvider>
);

/** The user's own choice of a server. Every change is stored at once, for the current account. */
function LibreTranslateSettings() {
  const t = useMessages();
  const { config, updateConfig } = useTranslation();
  const { service, server = "", api_key = "" } = config;
  return (
    <SettingsSection title="LibreTranslate">
      <div className="translation-fields">
        <TextField
          label={t("Service address")}
          placeholder={t("Enter server address")}
          inputMode="url"
          value={server}
          onChange={(text) => updateConfig({ service, server: text })}
        />
        <TextField
          label={t("API key")}
          placeholder={t("Enter API key")}
          isSecret
          value={api_key}
          onChange={(text) => updateConfig({ service, server, api_key: text })}
        />
      </div>
    </SettingsSection>
  );
}
