import type { mastodon } from "masto";
import { takesMediaWithPolls } from "../../core/api/features.ts";
import { forgetAnswers } from "../../core/api/forgetAnswers.ts";
import { getReason } from "../../core/api/getReason.ts";
import { t } from "../../core/i18n/t.ts";
import type { ComposeResult } from "../../core/start/sheets.ts";
import { states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { wait } from "../../core/util/wait.ts";
import type { DraftKeeper } from "../drafts/DraftKeeper.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import { isPollOver, type Status } from "../form/fields.ts";
import { readPost } from "../form/startForm.ts";
import { getSizeWarning } from "../media/limitWarnings.ts";
import { getMediaKind, getMediaLimits } from "../media/mediaTypes.ts";
import { describeFailure, tellBothVersions } from "./describeFailure.ts";
import { findArrived, getChoices } from "./findArrived.ts";
import { isEditIn } from "./isEditIn.ts";
import { noteSent } from "./lastSent.ts";
import {
  AbandonedError,
  getScheduledTime,
  NoSchedulingError,
  type Sent,
  sendPost,
  TimePassedError,
  updatePost,
} from "./sendPost.ts";
import { UploadError, uploadMedia } from "./uploadMedia.ts";

/** A browser that is slow to tidy up must not make a post that is out look unsent. */
const LONGEST_WAIT_MS = 2000;

export interface SubmitDeps {
  masto: mastodon.rest.Client;
  instance: string;
  keeper: DraftKeeper;
  /** Whether the composer is still there. */
  isOpen(): boolean;
}

/** Whether the edit takes back what people have voted by now. Servers do so for a single letter. */
function dropsVotes({ state: { poll } }: ComposeForm, { poll: published }: Status): boolean {
  if (!poll || !published?.votesCount) return false;
  return getChoices(poll) !== getChoices(published) || poll.multiple !== published.multiple;
}

/** Says what keeps the form from being sent; the user may send it anyway where that is a matter of taste. */
function isReady({ state, request }: ComposeForm): boolean {
  const { poll, mediaAttachments } = state;
  if (poll && poll.options.length < 2) {
    alert(t("Poll must have at least 2 options"));
    return false;
  }
  if (poll?.options.includes("")) {
    alert(t("Some poll choices are empty"));
    return false;
  }
  if (poll && mediaAttachments.length > 0 && !takesMediaWithPolls()) {
    alert(t("Your server takes either media or a poll, not both."));
    return false;
  }
  if (request.editStatus && isPollOver(poll)) {
    if (!confirm(t("This poll has ended, and an edit opens it again. Continue?"))) return false;
  }
  const isDescribed = mediaAttachments.every(({ description }) => description?.trim());
  return isDescribed || confirm(t("Some media have no descriptions. Continue?"));
}

async function finish(
  { request, state }: ComposeForm,
  newStatus: Sent,
  { keeper, instance }: SubmitDeps,
): Promise<ComposeResult> {
  const scheduledAt = getScheduledTime(newStatus, state.scheduledAt);
  if (!request.editStatus && !scheduledAt) noteSent(newStatus.id);
  // A slow server's thread would be shown as it was kept, without this post.
  const forgotten = Promise.race([forgetAnswers(), wait(LONGEST_WAIT_MS)]);
  await Promise.all([keeper.remove(), forgotten]);
  return {
    type: request.editStatus ? "edit" : request.replyToStatus ? "reply" : "post",
    newStatus,
    instance,
    scheduledAt,
    lacksPoll: Boolean(state.poll) && "content" in newStatus && !newStatus.poll,
  };
}

/** What to tell the host of a form that was given up, when only the answers were lost and the server has it. */
export async function findSubmitted(form: ComposeForm, deps: SubmitDeps): Promise<ComposeResult | undefined> {
  const { editStatus } = form.request;
  const sent = await (editStatus ? findEdit(form, editStatus.id, deps) : findArrived(form, deps.masto));
  return sent ? finish(form, sent, deps) : undefined;
}

/** Sends the form. Gives what to tell the host, or nothing when it hasn't been sent; the user then knows why. */
export async function submitForm(form: ComposeForm, deps: SubmitDeps): Promise<ComposeResult | undefined> {
  if (form.state.loadState === "loading" || !form.isFilled) return undefined;
  const { editStatus } = form.request;
  form.change({ loadState: "loading" });
  const isComplete = await form.whenComplete();
  if (!deps.isOpen()) return undefined;
  if (!isComplete) alert(t("Attachment #{i} failed", { i: form.state.mediaAttachments.length + 1 }));
  if (!isComplete || !isReady(form)) {
    form.change({ loadState: "default" });
    return undefined;
  }
  Object.assign(states.composerState, { publishing: true, publishingError: false });
  try {
    const newStatus = editStatus ? await sendEdit(form, editStatus.id, deps) : await sendNew(form, deps);
    const result = await finish(form, newStatus, deps);
    form.change({ loadState: "default" });
    if (deps.isOpen()) Object.assign(states.composerState, { minimized: false, publishing: false });
    return result;
  } catch (error) {
    const hasFailed = !(error instanceof DeclinedError);
    form.change({ loadState: hasFailed ? "error" : "default" });
    if (!deps.isOpen()) return undefined;
    Object.assign(states.composerState, { publishing: false, publishingError: hasFailed });
    if (hasFailed) tellFailure(error, form);
    return undefined;
  }
}

const sendNew = (form: ComposeForm, { masto, keeper, isOpen }: SubmitDeps): Promise<Sent> =>
  sendPost(form, { masto, isWanted: isOpen, keepDraft: () => keeper.writeSoon() });

/** The same thing was changed here and on another device. Which version goes out is for the user to say. */
class TwofoldEditError extends Error {
  override name = "TwofoldEditError";
}

/** The user was asked, and would rather not. */
class DeclinedError extends Error {
  override name = "DeclinedError";
}

const readTime = (date: string | null | undefined) => Date.parse(date ?? "") || 0;

async function sendEdit(form: ComposeForm, id: string, { masto, instance, isOpen }: SubmitDeps) {
  await uploadMedia(form, { masto, isWanted: isOpen });
  if (!isOpen()) throw new AbandonedError("The composer has closed");
  const requests = masto.v1.statuses.$select(id);
  // Without an answer nobody knows what the edit would replace.
  const newest = await requests.fetch();
  if (readTime(newest.editedAt) > readTime(form.editedAt)) {
    const source = await requests.source.fetch();
    // Taking it in forgets the tries.
    form.isPartlyOut ||= isEditIn(form, readPost(newest, source));
    if (form.takeIn(newest, source)) throw new TwofoldEditError("The post was changed elsewhere, too");
  }
  if (!isOpen()) throw new AbandonedError("The composer has closed");
  if (dropsVotes(form, newest)) {
    const isWanted = confirm(t("This poll has votes, and changed choices delete them. Continue?"));
    if (!isWanted) throw new DeclinedError("The votes shall stay");
  }
  form.noteSending();
  const post = await updatePost(form, id, { masto });
  saveStatus(post, instance, { skipThreading: true });
  return post;
}

/** The edited post, when a try to send the edit has reached it although it seemed to fail. */
async function findEdit(form: ComposeForm, id: string, { masto, instance }: SubmitDeps) {
  if (form.state.loadState !== "error") return null;
  const request = masto.v1.statuses.$select(id);
  const post = await request.fetch();
  if (!form.isPartlyOut) {
    if ((post.editedAt ?? null) === form.editedAt) return null;
    if (!isEditIn(form, readPost(post, await request.source.fetch()))) return null;
  }
  saveStatus(post, instance, { skipThreading: true });
  return post;
}

/** What stands before a server often drops too large a file without a word that a page may read. */
function describeUpload(reason: unknown, place: number, { state }: ComposeForm): string {
  const attachment = state.mediaAttachments[place];
  const kind = getMediaKind(attachment?.type ?? "", getMediaLimits().supportedMimeTypes);
  return (
    getReason(reason) ??
    (attachment && getSizeWarning(attachment, kind)) ??
    t("Attachment #{i} failed", { i: place + 1 })
  );
}

function tellFailure(error: unknown, form: ComposeForm): void {
  if (error instanceof TimePassedError) {
    alert(t("The time chosen for this post has passed. Choose a later one."));
  } else if (error instanceof NoSchedulingError) {
    alert(t("Your server can't schedule posts."));
  } else if (error instanceof TwofoldEditError) {
    tellBothVersions();
  } else if (error instanceof UploadError) {
    for (const [place, reason] of error.failures) {
      alert(describeUpload(reason, place, form));
    }
  } else alert(describeFailure(error));
}
