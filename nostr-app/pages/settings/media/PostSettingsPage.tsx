/*
 * Lets an account choose where its media is uploaded. The select writes its choice into the
 * service config of the media upload context, and the page reads the same config, so choosing
 * Blossom brings up the server list below it and choosing a NIP-96 service takes it away. Neither
 * component keeps the choice in state of its own.
 */
import type { Ref } from "react";
import { useMediaUploadService } from "../../../providers/contexts/MediaUploadServiceContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NIP96_SERVICES } from "../../../services/constants/urls.ts";
import { simplifyUrl } from "../../../services/util/urlTests.ts";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { SettingsPageContainer, SettingsSection } from "../../../ui/settings/SettingsBlocks.tsx";
import { SelectRow } from "../SelectRow.tsx";
import { BlossomServerListEditor } from "./BlossomServerListEditor.tsx";

interface PostSettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** Where the account's pictures and films go. */
export function PostSettingsPage(props: PostSettingsPageProps) {
  const t = useMessages();
  // Used as the key of the server list editor: with another account React mounts a new editor, so
  // no state held for the former account is left in it.
  const { pubkey } = useNostr();
  const { serviceConfig } = useMediaUploadService();
  return (
    <SecondaryPageLayout {...props} title={t("Media servers")}>
      <SettingsPageContainer>
        <SettingsSection title={t("Media upload")}>
          <MediaUploadServiceSelect />
        </SettingsSection>
        {serviceConfig.type === "blossom" && (
          <SettingsSection
            title={t("Blossom servers")}
            description={t("Media is uploaded to the preferred server and mirrored to the others.")}
          >
            <BlossomServerListEditor key={pubkey} />
          </SettingsSection>
        )}
      </SettingsPageContainer>
    </SecondaryPageLayout>
  );
}

/**
 * The select holds one string, but the config has two shapes. This value stands for the shape
 * without a service; anything else picked is a NIP-96 address and becomes the service itself.
 */
const BLOSSOM = "blossom";

function MediaUploadServiceSelect() {
  const t = useMessages();
  const { serviceConfig, updateServiceConfig } = useMediaUploadService();
  return (
    <SelectRow
      id="media-upload-service-select"
      title={t("Media upload service")}
      value={serviceConfig.type === "blossom" ? BLOSSOM : serviceConfig.service}
      options={[[BLOSSOM, "Blossom"], ...NIP96_SERVICES.map((url) => [url, simplifyUrl(url)] as const)]}
      onChange={(value) =>
        updateServiceConfig(value === BLOSSOM ? { type: "blossom" } : { type: "nip96", service: value })
      }
    />
  );
}
