import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showCompose } from "../../core/shell/openComposer.ts";
import { states } from "../../core/state/states.ts";
import { getUnsentDraftKeys } from "../../core/state/unsentDrafts.ts";
import { db } from "../../core/storage/databases.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import type { DraftRecord } from "./DraftKeeper.ts";
import { deleteLooseFiles } from "./draftFiles.ts";
import { MiniDraft } from "./MiniDraft.tsx";
import { isDraftRecord, reopenDraft } from "./reopenDraft.ts";
import "./DraftsSheet.css";

/** What nobody is writing on at this moment, the newest first. */
async function loadDrafts(): Promise<DraftRecord[]> {
  const keys = await getUnsentDraftKeys();
  const records = keys.length > 0 ? await db.drafts.getMany(keys) : [];
  return records.filter(isDraftRecord).sort((a, b) => b.updatedAt - a.updatedAt);
}

export interface DraftsSheetProps {
  onClose?: () => void;
}

/** Posts that were written and never sent. */
export function DraftsSheet({ onClose }: DraftsSheetProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("loading");
  const [drafts, setDrafts] = useState<DraftRecord[]>([]);
  const loads = useRef(new LatestRun());
  const { reloadDrafts } = useSnapshot(states);
  const isLoading = state === "loading";

  async function reload() {
    setState("loading");
    try {
      const loaded = await loads.current.run(loadDrafts);
      if (!loaded) return;
      setDrafts(loaded);
      setState("default");
    } catch {
      setState("error");
    }
  }

  useEffect(() => () => loads.current.close(), []);
  useEffect(() => void reload(), [reloadDrafts]);

  async function reopen(draft: DraftRecord) {
    // It says that a post is open, and leaves that one alone.
    if (states.showCompose) return showCompose();
    setState("loading");
    const isFree = (await getUnsentDraftKeys().catch(() => [draft.key])).includes(draft.key);
    // Another tab has taken it up meanwhile, or sent it.
    if (!isFree) return reload();
    // Nothing when the sheet has closed meanwhile.
    const request = await loads.current.run(() => reopenDraft(draft));
    setState("default");
    if (!request) return;
    if (states.showCompose) return showCompose();
    globalThis.__COMPOSE__ = request;
    states.showCompose = true;
    states.showDrafts = false;
  }

  /** Leaves alone what another tab has taken up since the list was loaded: only this record outlives that page. */
  async function removeUnsent(keys: string[]) {
    const unsent = new Set(await getUnsentDraftKeys());
    await db.drafts.delMany(keys.filter((key) => unsent.has(key)));
    void deleteLooseFiles().catch(() => {});
  }

  async function remove({ key }: DraftRecord) {
    try {
      await removeUnsent([key]);
    } catch {
      alert(t("Error deleting draft! Please try again."));
      return;
    }
    await reload();
  }

  async function removeAll() {
    setState("loading");
    try {
      await removeUnsent(drafts.map(({ key }) => key));
    } catch {
      alert(t("Error deleting drafts! Please try again."));
      setState("error");
      return;
    }
    await reload();
  }

  return (
    <Sheet
      class="drafts-sheet"
      title={t("Unsent drafts")}
      actions={isLoading && <Loader abrupt />}
      onClose={onClose}
    >
      {drafts.length > 0 && (
        <p class="insignificant">
          {t("Looks like you have unsent drafts. Let's continue where you left off.")}
        </p>
      )}
      {drafts.length > 0 ? (
        <ul class="drafts-list">
          {drafts.map((draft) => (
            <li key={draft.key}>
              <div class="draft-meta">
                <b>
                  <Icon icon={draft.replyTo ? "reply" : "quill"} size="s" />{" "}
                  <time dateTime={new Date(draft.updatedAt).toISOString()}>
                    {draft.replyTo && (
                      <>
                        <span class="bidi-isolate">@{draft.replyTo.account.acct}</span>
                        <br />
                      </>
                    )}
                    {niceDateTime(draft.updatedAt)}
                  </time>
                </b>
                <MenuConfirm
                  confirmLabel={<span>{t("Delete this draft?")}</span>}
                  menuItemClassName="danger"
                  align="end"
                  onClick={() => void remove(draft)}
                >
                  <button type="button" class="btn small plain" disabled={isLoading}>
                    {t("Delete…")}
                  </button>
                </MenuConfirm>
              </div>
              <button
                type="button"
                class="draft-button"
                disabled={isLoading}
                onClick={() => void reopen(draft)}
              >
                <MiniDraft draft={draft} />
              </button>
            </li>
          ))}
        </ul>
      ) : (
        !isLoading && (
          <div class="state">
            <p>{state === "error" ? t("Unable to load posts") : t("No drafts found.")}</p>
          </div>
        )
      )}
      {drafts.length > 1 && (
        <MenuConfirm
          confirmLabel={<span>{t("Delete all drafts?")}</span>}
          menuItemClassName="danger"
          onClick={() => void removeAll()}
        >
          <button type="button" class="btn plain danger" disabled={isLoading}>
            {t("Delete all…")}
          </button>
        </MenuConfirm>
      )}
    </Sheet>
  );
}
