import { type Ref, useId, useState } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toast } from "../../../providers/toast.ts";
import {
  DEFAULT_BLOSSOM_CACHE_SERVER_URL,
  DEFAULT_FAVICON_URL_TEMPLATE,
} from "../../../services/constants/urls.ts";
import { isDesktopShell } from "../../../services/desktop/desktopBridge.ts";
import { blossomCacheServerService, localStorageService } from "../../../services/singletons.ts";
import { Switch } from "../../../ui/controls/Switch.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { useStored } from "../../../ui/navigation/useStored.ts";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { SwitchRow } from "../SwitchRow.tsx";
import { AutoUpdateRow } from "./AutoUpdateRow.tsx";
import { DefaultRelaysEditor, SearchRelaysEditor } from "./RelayListEditors.tsx";

interface SystemSettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** How this device talks to the network, whoever is logged in. */
export function SystemSettingsPage(props: SystemSettingsPageProps) {
  const t = useMessages();
  return (
    <SecondaryPageLayout {...props} title={t("System")}>
      <SettingsPageContainer>
        {isDesktopShell() && (
          <SettingsSection title={t("Updates")}>
            <AutoUpdateRow />
          </SettingsSection>
        )}
        <ConnectionSection />
        <BlossomCacheSection />
        <SettingsSection>
          <DefaultRelaysEditor />
        </SettingsSection>
        <SettingsSection>
          <SearchRelaysEditor />
        </SettingsSection>
        <WebDisplaySection />
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

function ConnectionSection() {
  const t = useMessages();
  const { allowInsecureConnection, updateAllowInsecureConnection } = useUserPreferences();
  const [isOnionFilteredOut, lookAgain] = useStored(localStorageService.getFilterOutOnionRelays);

  function handleOnionFilter(isOn: boolean) {
    localStorageService.setFilterOutOnionRelays(isOn);
    lookAgain();
  }
  return (
    <SettingsSection title={t("Connection")}>
      <SwitchRow
        id="filter-out-onion-relays"
        title={t("Filter out onion relays")}
        isOn={isOnionFilteredOut}
        onChange={handleOnionFilter}
      />
      <SwitchRow
        id="allow-insecure-connection"
        title={t("Allow insecure connections")}
        description={t("Allow insecure connections description")}
        isOn={allowInsecureConnection}
        onChange={updateAllowInsecureConnection}
      />
    </SettingsSection>
  );
}

function BlossomCacheSection() {
  const t = useMessages();
  const urlId = `blossom-cache-server-url${useId()}`;
  const switchId = `blossom-cache-server-enabled${useId()}`;
  const [url, lookAtUrlAgain] = useStored(localStorageService.getBlossomCacheServerUrl);
  const [isEnabled, lookAgain] = useStored(localStorageService.getBlossomCacheServerEnabled);
  const [isProbing, setIsProbing] = useState(false);

  function turnOff() {
    blossomCacheServerService.disable();
    lookAgain();
  }
  function handleUrl(text: string) {
    localStorageService.setBlossomCacheServerUrl(text);
    lookAtUrlAgain();
    // Nobody knows yet whether there is a server at the new address.
    if (isEnabled) turnOff();
  }
  async function handleSwitch(isOn: boolean) {
    if (!isOn) return turnOff();
    setIsProbing(true);
    const isReachable = await blossomCacheServerService.enable(url);
    setIsProbing(false);
    lookAgain();
    if (!isReachable) toast.error(t("Cannot reach the Blossom cache server"));
  }
  return (
    <SettingsSection title={t("Blossom cache server")} description={t("Blossom cache server description")}>
      <SettingsRow layout="stacked" title={t("Server URL")} htmlFor={urlId}>
        <Input
          id={urlId}
          inputMode="url"
          autoCapitalize="none"
          spellCheck={false}
          placeholder={DEFAULT_BLOSSOM_CACHE_SERVER_URL}
          value={url}
          // What is stored is the address that is being tried.
          readOnly={isProbing}
          onChange={({ target }) => handleUrl(target.value)}
        />
      </SettingsRow>
      <SettingsRow
        title={t("Enable")}
        htmlFor={switchId}
        control={
          <Switch
            id={switchId}
            checked={isEnabled}
            disabled={isProbing}
            aria-busy={isProbing}
            onCheckedChange={handleSwitch}
          />
        }
      />
    </SettingsSection>
  );
}

function WebDisplaySection() {
  const t = useMessages();
  const id = `favicon-url${useId()}`;
  const { faviconUrlTemplate, setFaviconUrlTemplate } = useContentPolicy();
  return (
    <SettingsSection title={t("Web display")}>
      <SettingsRow
        layout="stacked"
        title={t("Favicon URL")}
        description={t("Template URL used to fetch website favicons")}
        htmlFor={id}
      >
        <Input
          id={id}
          inputMode="url"
          autoCapitalize="none"
          spellCheck={false}
          placeholder={DEFAULT_FAVICON_URL_TEMPLATE}
          value={faviconUrlTemplate}
          onChange={({ target }) => setFaviconUrlTemplate(target.value)}
        />
      </SettingsRow>
    </SettingsSection>
  );
}
