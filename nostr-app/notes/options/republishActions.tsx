import type { NostrEvent } from "nostr-tools/core";
import { lookupMessage as t } from "../../i18n/lookupMessage.ts";
import { showProgress } from "../../providers/showProgress.ts";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { clientService } from "../../services/singletons.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import type { SubAction } from "./noteActions.ts";

interface RelayChoice {
  relaySets: RelaySet[];
  /** Single relays, the most likely first. */
  relayUrls: string[];
}

/** The event goes out as it is, with the signature that it has. */
function republish(step: Promise<void>, success: string, getFailure: (error: string) => string): void {
  // The toast tells of a failure.
  showProgress(step, { loading: t("Republishing..."), success, getFailure }).catch(() => {});
}

async function publishToBestRelays(event: NostrEvent): Promise<void> {
  const urls = await clientService.determineTargetRelays(event);
  if (urls.length > 0) await clientService.publishEvent(urls, event);
}

/** Where an event can be sent once more. Only its author knows whom it is meant for. */
export function getRepublishActions(
  event: NostrEvent,
  { relaySets, relayUrls }: RelayChoice,
  isOwn: boolean,
): SubAction[] {
  const best: SubAction = {
    key: "optimal",
    label: t("Optimal relays"),
    run: () =>
      republish(
        publishToBestRelays(event),
        t("Successfully republish to optimal relays (your write relays and mentioned users' read relays)"),
        (error) => t("Failed to republish to optimal relays: {{error}}", { error }),
      ),
  };
  const toSets = relaySets
    .filter((set) => set.relayUrls.length > 0)
    .map(({ id, name, relayUrls: urls }, index) => ({
      key: id,
      label: name,
      isFirst: index === 0,
      run: () =>
        republish(
          clientService.publishEvent(urls, event),
          t("Successfully republish to relay set: {{name}}", { name }),
          (error) => t("Failed to republish to relay set: {{name}}. Error: {{error}}", { name, error }),
        ),
    }));
  const toRelays = [...new Set(relayUrls)].map((relayUrl, index) => {
    const url = simplifyUrl(relayUrl);
    return {
      key: relayUrl,
      label: (
        <>
          <RelayIcon url={relayUrl} />
          <span className="note-options-relay">{url}</span>
        </>
      ),
      isFirst: index === 0,
      run: () =>
        republish(
          clientService.publishEvent([relayUrl], event),
          t("Successfully republish to relay: {{url}}", { url }),
          (error) => t("Failed to republish to relay: {{url}}. Error: {{error}}", { url, error }),
        ),
    };
  });
  return [...(isOwn ? [best] : []), ...toSets, ...toRelays];
}
