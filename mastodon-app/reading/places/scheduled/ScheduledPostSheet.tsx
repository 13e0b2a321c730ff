/*
 * Shows one scheduled post with a field to move its time and a button to delete it. Both actions
 * go through run, which holds the busy flag, awaits the write and ends in a notice. A success or a
 * missing post also closes the sheet and raises states.reloadScheduledPosts, while other failures
 * leave it open for another try. The buttons depend on the clock too, so a timer redraws the sheet
 * until the planned time has passed.
 */
import { useReducer, useState } from "preact/hooks";
import { clientApi } from "../../../core/api/clients.ts";
import { isMissing } from "../../../core/api/isMissing.ts";
import { writeForCertain } from "../../../core/api/writeForCertain.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { RelativeTime } from "../../../core/kit/dates/RelativeTime.tsx";
import { getTimeZoneName, ScheduledAtField } from "../../../core/kit/dates/ScheduledAtField.tsx";
import { MenuConfirm } from "../../../core/kit/menus/MenuConfirm.tsx";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../../core/kit/toasts/showToastNotice.ts";
import { useInterval } from "../../../core/kit/useInterval.ts";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { StatusView } from "../../post/StatusView.tsx";
import { getFullDate } from "./ScheduledPostPreview.tsx";
import "./scheduled.css";

const RENEWAL_MS = 10_000;
const MINUTE_MS = 60_000;
/** So far a device's clock may be behind the server's. */
const CLOCK_ERROR_MS = 5 * MINUTE_MS;

/** The field knows no seconds. */
const isSameMinute = (a: Date, b: Date) =>
  Math.floor(a.getTime() / MINUTE_MS) === Math.floor(b.getTime() / MINUTE_MS);

export interface ScheduledPostSheetProps {
  post: StoredStatus;
  scheduledAt: Date;
  onClose: () => void;
}

/** A post that waits: it can go out at another time, or not at all. */
export function ScheduledPostSheet({ post, scheduledAt, onClose }: ScheduledPostSheetProps) {
  // Starts as the planned time, so isNew is false until the field reports another minute. Null
  // fails isNew too and keeps the submit button disabled.
  const [newTime, setNewTime] = useState<Date | null>(scheduledAt);
  const [isBusy, setBusy] = useState(false);
  const waiting = clientApi().masto.v1.scheduledStatuses.$select(post.id);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isPast = scheduledAt.getTime() <= Date.now();
  // Without these redraws isPast could stay false on an idle sheet and leave the buttons enabled
  // after the post's time. Once it is true it stays so, and no more redraws are asked for.
  useInterval(() => redraw(undefined), isPast ? null : RENEWAL_MS);
  // Whole minutes are compared: with a plan for 12:00:40, a field that says 12:00 is not a new
  // time.
  const isNew = newTime !== null && !isSameMinute(newTime, scheduledAt);

  // Handles the failures of work itself, so callers can drop the promise. A missing post gets its
  // own notice in place of the failed text, because trying again would not help.
  async function run(work: () => PromiseLike<unknown>, done: string, failed: string) {
    // For the outcomes after which the list is out of date: the write is done, or the post is no
    // longer there.
    const leave = (notice: string) => {
      showToastNotice(notice);
      onClose();
      states.reloadScheduledPosts++;
    };
    setBusy(true);
    try {
      await work();
      leave(done);
    } catch (error) {
      if (isMissing(error)) leave(t("This post was deleted or has gone out."));
      else showToastNotice(failed);
    } finally {
      // Needed after a failure that leaves the sheet open, as both buttons would otherwise stay
      // disabled.
      setBusy(false);
    }
  }

  // Returning normally makes run report the post as deleted. An error thrown on reaches run, which
  // then says "deleted or has gone out" for a missing post and the failure text for others. A post
  // missing a day ahead takes the first way, one missing two minutes ahead the second.
  async function remove() {
    try {
      await writeForCertain(() => waiting.remove());
    } catch (error) {
      // Long before its time an earlier try has deleted it; around its time it may be missing because it has gone out.
      if (!isMissing(error) || scheduledAt.getTime() - Date.now() < CLOCK_ERROR_MS) throw error;
    }
  }

  function handleSubmit(event: Event) {
    event.preventDefault();
    // No date, no request; below, newTime is surely a Date and toISOString gives the moment in
    // UTC.
    if (!newTime) return;
    void run(
      () => writeForCertain(() => waiting.update({ scheduledAt: newTime.toISOString() })),
      t("Scheduled post rescheduled"),
      t("Failed to reschedule post"),
    );
  }

  return (
    <Sheet
      id="scheduled-post-sheet"
      onClose={onClose}
      title={
        <>
          <RichText
            text="Scheduled <0><1/></0>"
            components={[<b key="0" />, <RelativeTime key="1" datetime={scheduledAt} />]}
          />
          <br />
          <small>{getFullDate(scheduledAt)}</small>
        </>
      }
    >
      <div class="scheduled-sheet-post">
        <StatusView
          status={post}
          size="s"
          previewMode
          readOnly
          onMediaClick={(event, mediaIndex) => {
            event.preventDefault();
            // The attachments go into a new array, so the modal's state doesn't share the one that
            // belongs to the post.
            states.showMediaModal = { mediaAttachments: [...post.mediaAttachments], mediaIndex };
          }}
        />
      </div>
      <form class="reschedule" onSubmit={handleSubmit}>
        <ScheduledAtField scheduledAt={scheduledAt} setScheduledAt={setNewTime} />{" "}
        <small class="insignificant">{getTimeZoneName()}</small>
        <footer>
          <button type="submit" class="btn" disabled={!isNew || isBusy || isPast}>
            {t("Reschedule")}
          </button>
          <MenuConfirm
            align="end"
            menuItemClassName="danger"
            confirmLabel={t("Delete scheduled post?")}
            onClick={() =>
              void run(remove, t("Scheduled post deleted"), t("Failed to delete scheduled post"))
            }
          >
            <button type="button" class="btn plain danger" disabled={isBusy || isPast}>
              {t("Delete…")}
            </button>
          </MenuConfirm>
        </footer>
      </form>
    </Sheet>
  );
}
