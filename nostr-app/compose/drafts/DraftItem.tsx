import { ChevronDown, RefreshCw, Trash2 } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { ContentPreview } from "../../notes/contentPreview/ContentPreview.tsx";
import { FormattedTimestamp } from "../../notes/inline/FormattedTimestamp.tsx";
import { NoteView } from "../../notes/note/NoteView.tsx";
import { copyText } from "../../providers/copyText.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { PostDraft, SignedPost, WrittenDraft } from "../../services/database/records.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { parsePoll } from "../../services/events/polls.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Question } from "../../ui/overlays/Question.tsx";
import { getDraftDisplayEvent, getDraftParentEvent } from "./draftPreview.ts";
import { postDraftService } from "./postDraftService.ts";
import "./DraftItem.css";

interface DraftItemProps {
  entry: PostDraft;
  /** Goes on with a draft. */
  onEdit: () => void;
}

export function DraftItem({ entry, onEdit }: DraftItemProps) {
  return entry.status === "draft" ? (
    <WrittenItem draft={entry} onEdit={onEdit} />
  ) : (
    <FailedItem post={entry} />
  );
}

function showReason(error: unknown): void {
  toast.error(getErrorMessages(error).join("\n"));
}

const deleteEntry = (id: string) => void postDraftService.delete(id).catch(showReason);

function Updated({ entry }: { entry: PostDraft }) {
  return (
    <span className="draft-time">
      <FormattedTimestamp timestamp={Math.floor(entry.updatedAt / 1000)} />
    </span>
  );
}

function DraftTypeLabel({ draft }: { draft: WrittenDraft }) {
  const t = useMessages();
  if (draft.highlightedText) return t("Highlight");
  return t(draft.parentEventCoordinate ? "Reply" : "Note");
}

function WrittenItem({ draft, onEdit }: { draft: WrittenDraft; onEdit: () => void }) {
  const t = useMessages();
  const parent = getDraftParentEvent(draft);
  const event = getDraftDisplayEvent(draft);
  return (
    <li className="draft-item">
      <button type="button" className="draft-open" onClick={onEdit}>
        <span className="draft-head">
          <Updated entry={draft} />
          <span aria-hidden>·</span>
          {parent ? (
            <span className="draft-parent">
              {t("Reply to")} @<SimpleUsername userId={getEventAuthor(parent)} /> ·{" "}
              <ContentPreview event={parent} />
            </span>
          ) : (
            <DraftTypeLabel draft={draft} />
          )}
        </span>
        {event ? (
          <ContentPreview event={event} className="draft-text" />
        ) : (
          <i className="draft-text">{t("Empty")}</i>
        )}
      </button>
      <Button
        variant="ghost-destructive"
        size="icon"
        title={t("Delete")}
        aria-label={t("Delete")}
        onClick={() => deleteEntry(draft.id)}
      >
        <Trash2 aria-hidden />
      </Button>
    </li>
  );
}

/** A highlight's content is somebody else's, and a poll's is only its question. */
function getWrittenText(event: NostrEvent): string {
  const options = event.kind === AdditionalKind.POLL ? (parsePoll(event)?.options ?? []) : [];
  const text = getFirstTagValue(event, "comment") ?? event.content;
  return [text, ...options.map(({ label }) => label)].join("\n");
}

function FailedItem({ post }: { post: SignedPost }) {
  const t = useMessages();
  const [isReasonShown, setIsReasonShown] = useState(false);
  const [isRetrying, setIsRetrying] = useState(false);
  const [isAsking, setIsAsking] = useState(false);

  async function handleRetry() {
    setIsRetrying(true);
    await postDraftService.retry(post.id).catch(showReason);
    setIsRetrying(false);
  }
  async function handleCopy() {
    const isCopied = await copyText(getWrittenText(post.signedEvent));
    if (isCopied) toast.success(t("Copied to Clipboard"));
  }
  return (
    <li className="draft-item" data-failed>
      <Updated entry={post} />
      <div inert>
        <NoteView event={post.signedEvent} hideHeader showFull />
      </div>
      <p className="draft-hint">{t('It waits until you press "Retry".')}</p>
      {post.error && (
        <button
          type="button"
          className="draft-reason-toggle"
          aria-expanded={isReasonShown}
          onClick={() => setIsReasonShown(!isReasonShown)}
        >
          {t("Failure reason")}
          <ChevronDown aria-hidden />
        </button>
      )}
      {isReasonShown && <p className="draft-reason">{post.error}</p>}
      <div className="draft-actions">
        {/* Relays that never take it must not cost the words. */}
        <Button variant="ghost" onClick={handleCopy}>
          {t("Copy")}
        </Button>
        <Button
          variant="ghost-destructive"
          onClick={() => (post.mayBeOut ? setIsAsking(true) : deleteEntry(post.id))}
        >
          {t("Delete")}
        </Button>
        <Button variant="secondary" disabled={isRetrying} aria-busy={isRetrying} onClick={handleRetry}>
          <RefreshCw aria-hidden />
          {t("Retry")}
        </Button>
      </div>
      <Question
        isOpen={isAsking}
        setOpen={setIsAsking}
        title={t("Some relays may have this note already")}
        text={t('"Delete" removes it from this device only.')}
        yes={t("Delete")}
        onYes={() => deleteEntry(post.id)}
      />
    </li>
  );
}
