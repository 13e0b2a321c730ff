import { useEffect, useRef } from "preact/hooks";
import { useNavigate, useSearchParams } from "react-router-dom";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { EditHistoryProvider, useEditHistory } from "../../core/kit/EditHistoryProvider.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { getSheet } from "../../core/start/sheets.ts";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { StatusThread } from "./StatusThread.tsx";

export interface StatusPageProps {
  id: string;
  instance?: string;
}

/** Where closing a post leads: the page behind it. */
function getCloseLink(): string {
  const { pathname, search = "" } = states.prevLocation ?? {};
  return pathname ? `${pathname}${search}` : "/";
}

/** A post with its thread, over the page that it was opened from; or one of its pictures. */
export function StatusPage({ id, instance }: StatusPageProps) {
  const closeLink = useRef(getCloseLink()).current;
  return (
    <EditHistoryProvider statusID={id} key={`${instance}/${id}`}>
      <div class="deck-backdrop">
        <a class="deck-close" href={`#${closeLink}`} aria-label={t("Close")} tabIndex={-1} />
        <StatusThread id={id} instance={instance} closeLink={closeLink} />
        <EditHistoryControls />
      </div>
      <OpenMedia id={id} instance={instance} />
    </EditHistoryProvider>
  );
}

function OpenMedia({ id, instance: given }: StatusPageProps) {
  const { instance } = clientApi({ instance: given });
  const [search, setSearch] = useSearchParams();
  const navigate = useNavigate();
  const wanted = Number.parseInt(search.get("media") ?? search.get("media-only") ?? "", 10);
  const shownID = search.get("mediaStatusID") || id;
  const post = useEntry(states.statuses, statusKey(shownID, instance));
  // A picture that the page itself was opened with has nothing of this page before it.
  const hadMedia = useRef(wanted > 0);
  const MediaModal = getSheet("MediaModal");
  const items = post?.mediaAttachments ?? [];
  if (!MediaModal || !(wanted > 0) || items.length === 0) return null;

  function close() {
    if (!hadMedia.current) {
      navigate(-1);
      return;
    }
    hadMedia.current = false;
    for (const name of ["media", "media-only", "mediaStatusID"]) search.delete(name);
    setSearch(search, { replace: true });
  }

  return (
    <MediaModal
      mediaAttachments={[...items]}
      index={Math.min(wanted, items.length) - 1}
      instance={instance}
      statusID={shownID}
      onClose={close}
    />
  );
}

/** Steps through the versions of a post while its thread follows. */
function EditHistoryControls() {
  const {
    editHistoryMode,
    editHistoryRef,
    editedAtIndex = 0,
    prevEditedAt,
    nextEditedAt,
    exitEditHistory,
  } = useEditHistory();
  const count = editHistoryRef?.current?.length ?? 0;

  useEffect(() => {
    if (!editHistoryMode) return;
    function handle(event: KeyboardEvent) {
      if (event.key === "ArrowLeft") prevEditedAt?.();
      else if (event.key === "ArrowRight") nextEditedAt?.();
      else if (event.key === "Escape") exitEditHistory?.();
      else return;
      event.preventDefault();
      event.stopPropagation();
    }
    document.addEventListener("keydown", handle, true);
    return () => document.removeEventListener("keydown", handle, true);
  }, [editHistoryMode, prevEditedAt, nextEditedAt]);

  if (!editHistoryMode || count === 0) return null;
  return (
    <div class="edit-history-controls" role="toolbar" aria-label={t("Edit History")}>
      <button type="button" class="icon-btn" disabled={editedAtIndex >= count - 1} onClick={prevEditedAt}>
        <Icon icon="arrow-left" alt={t("Previous")} />
      </button>
      <span>
        {count - editedAtIndex}/{count}
      </span>
      <button type="button" class="icon-btn" disabled={editedAtIndex === 0} onClick={nextEditedAt}>
        <Icon icon="arrow-right" alt={t("Next")} />
      </button>
      <button type="button" class="icon-btn" onClick={exitEditHistory}>
        <Icon icon="x" alt={t("Close")} />
      </button>
    </div>
  );
}
