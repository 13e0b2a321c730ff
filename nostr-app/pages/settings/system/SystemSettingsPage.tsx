import { type Ref, useState } from "react";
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
  const [isOnionFilteredOut, setIsOnionFilteredOut] = useState(localStorageService.getFilterOutOnionRelays);

  function handleOnionFilter(isOn: boolean) {
    localStorageService.setFilterOutOnionRelays(isOn);
    setIsOnionFilteredOut(isOn);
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
  const [url, setUrl] = useState(localStorageService.getBlossomCacheServerUrl);
  const [state, setState] = useState<"off" | "probing" | "on">(() =>
    localStorageService.getBlossomCacheServerEnabled() ? "on" : "off",
  );

  function turnOff() {
    blossomCacheServerService.disable();
    setState("off");
  }
  function handleUrl(text: string) {
    setUrl(text);
    localStorageService.setBlossomCacheServerUrl(text);
    // Nobody knows yet whether there is a server at the new address.
    if (localStorageService.getBlossomCacheServerEnabled()) turnOff();
  }
  async function handleSwitch(isOn: boolean) {
    if (!isOn) return turnOff();
    setState("probing");
    const isReachable = await blossomCacheServerService.enable(url);
    setState(isReachable ? "on" : "off");
    if (!isReachable) toast.error(t("Cannot reach the Blossom cache server"));
  }
  return (
    <SettingsSection title={t("Blossom cache server")} description={t("Blossom cache server description")}>
      <SettingsRow layout="stacked" title={t("Server URL")} htmlFor="blossom-cache-server-url">
        <Input
          id="blossom-cache-server-url"
          inputMode="url"
          autoCapitalize="none"
          spellCheck={false}
          placeholder={DEFAULT_BLOSSOM_CACHE_SERVER_URL}
          value={url}
          // What is stored is the address that is being tried.
          readOnly={state === "probing"}
          onChange={({ target }) => handleUrl(target.value)}
        />
      </SettingsRow>
      <SettingsRow
        title={t("Enable")}
        htmlFor="blossom-cache-server-enabled"
        control={
          <Switch
            id="blossom-cache-server-enabled"
            checked={state === "on"}
            disabled={state === "probing"}
            aria-busy={state === "probing"}
            onCheckedChange={handleSwitch}
          />
        }
      />
    </SettingsSection>
  );
}

function WebDisplaySection() {
  const t = useMessages();
  const { faviconUrlTemplate, setFaviconUrlTemplate } = useContentPolicy();
  return (
    <SettingsSection title={t("Web display")}>
      <SettingsRow
        layout="stacked"
        title={t("Favicon URL")}
        description={t("Template URL used to fetch website favicons")}
        htmlFor="favicon-url"
      >
        <Input
          id="favicon-url"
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
