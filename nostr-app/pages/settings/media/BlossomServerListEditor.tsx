import { ArrowUpToLine, Info, Plus, Server, X } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { changeOwnList } from "../../../providers/ownListChange.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { DEFAULT_BLOSSOM_SERVERS } from "../../../services/constants/urls.ts";
import { createDraftEvent } from "../../../services/events/draftEvent.ts";
import { getServersFromServerTags } from "../../../services/events/tags.ts";
import { clientService, indexedDbService } from "../../../services/singletons.ts";
import { normalizeHttpUrl } from "../../../services/util/url.ts";
import { simplifyUrl } from "../../../services/util/urlTests.ts";
import { Badge } from "../../../ui/Badge.tsx";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { AddField } from "../relays/AddField.tsx";
import { addServer, moveServerToTop, removeServer, type ServerListStep } from "./serverTags.ts";
import "./BlossomServerListEditor.css";

interface Change {
  name: "add" | "remove" | "move";
  url: string;
}

const FAILURES = {
  add: "Failed to add Blossom URL",
  remove: "Failed to remove Blossom URL",
  move: "Failed to move Blossom URL to top",
};

/** What is stored, or else what the relays say: nobody is told that there are no servers when none has answered. */
async function findServerList(pubkey: string): Promise<NostrEvent | null> {
  const stored = await indexedDbService.getReplaceableEvent(pubkey, AdditionalKind.BLOSSOM_SERVER_LIST);
  return clientService.fetchBlossomServerListEvent(pubkey, true, !stored);
}

/** The media servers that the current account has told others of. Every change is published at once. */
export function BlossomServerListEditor() {
  const t = useMessages();
  const nostr = useNostr();
  const { value, isFetching, error } = useLookup(nostr.pubkey ?? undefined, findServerList);
  /** What the last change has found or made. */
  const [latestTags, setLatestTags] = useState<string[][]>();
  const [running, setRunning] = useState<Change>();
  const servers = [...new Set(getServersFromServerTags(latestTags ?? value?.tags ?? []))];

  /** Gives whether it was saved. */
  async function save(change: Change, step: ServerListStep): Promise<boolean> {
    const isStillCurrent = nostr.followAccount();
    setRunning(change);
    try {
      if (!nostr.pubkey) throw new Error(t("You need to login first"));
      let newest: string[][] = [];
      await changeOwnList(nostr, {
        kind: AdditionalKind.BLOSSOM_SERVER_LIST,
        change(tags) {
          const changed = step(tags);
          newest = changed ?? tags;
          return changed;
        },
        createDraft: (tags, content) => createDraftEvent(AdditionalKind.BLOSSOM_SERVER_LIST, tags, content),
        update: clientService.updateBlossomServerListEventCache,
      });
      setLatestTags(newest);
      return true;
    } catch (failure) {
      if (isStillCurrent()) showFailure(t(FAILURES[change.name]), failure);
      return false;
    } finally {
      setRunning(undefined);
    }
  }
  const press = (name: Change["name"], url: string, step: ServerListStep) => () => save({ name, url }, step);
  const isRunning = (name: Change["name"], url: string) => running?.name === name && running.url === url;

  // While it is looked for again, what is being typed stays.
  if (isFetching && value === undefined && !latestTags) {
    return (
      <div className="blossom-loading">
        <Spinner />
      </div>
    );
  }
  const recommended = DEFAULT_BLOSSOM_SERVERS.filter((url) => !servers.includes(normalizeHttpUrl(url)));
  const isUnknown = error !== null && !latestTags;
  return (
    <>
      {servers.map((url, index) => (
        <SettingsRow
          key={url}
          icon={<Server aria-hidden />}
          title={
            <span dir="auto" className="blossom-server">
              {simplifyUrl(url)}
            </span>
          }
          control={
            <span className="blossom-actions">
              {index === 0 ? (
                <Badge>{t("Preferred")}</Badge>
              ) : (
                <Button
                  variant="ghost"
                  size="icon"
                  title={t("Move to top")}
                  aria-label={`${t("Move to top")}: ${simplifyUrl(url)}`}
                  disabled={running !== undefined}
                  onClick={press("move", url, moveServerToTop(url))}
                >
                  {isRunning("move", url) ? <Spinner /> : <ArrowUpToLine aria-hidden />}
                </Button>
              )}
              <Button
                variant="ghost"
                size="icon"
                title={t("Remove")}
                aria-label={`${t("Remove")}: ${simplifyUrl(url)}`}
                disabled={running !== undefined}
                onClick={press("remove", url, removeServer(url))}
              >
                {isRunning("remove", url) ? <Spinner /> : <X aria-hidden />}
              </Button>
            </span>
          }
        />
      ))}
      <SettingsRow layout="stacked" title={t("Add Blossom server")}>
        <AddField
          placeholder={t("Enter Blossom server URL")}
          isDisabled={running !== undefined}
          check={(text) => {
            const url = normalizeHttpUrl(text);
            return url && !servers.includes(url) ? undefined : "";
          }}
          onAdd={(text) => {
            const url = normalizeHttpUrl(text);
            return save({ name: "add", url }, addServer(url));
          }}
        />
        {servers.length === 0 && (
          <p className="blossom-notice">
            <Info aria-hidden />
            {isUnknown
              ? t("Try again later or check your connection")
              : t("You need to add at least one media server in order to upload media files.")}
          </p>
        )}
        {recommended.length > 0 && (
          <div className="blossom-recommended">
            <h3>{t("Recommended blossom servers")}</h3>
            {recommended.map((url) => (
              <Button
                key={url}
                variant="secondary"
                size="sm"
                disabled={running !== undefined}
                onClick={press("add", url, addServer(url))}
              >
                {isRunning("add", url) ? <Spinner /> : <Plus aria-hidden />}
                {simplifyUrl(url)}
              </Button>
            ))}
          </div>
        )}
      </SettingsRow>
    </>
  );
}
