import { supportsNativeQuote } from "../../core/api/features.ts";
import { isSameValue } from "../../core/util/isSameValue.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import { applyDraft, type ComposeFields } from "../form/fields.ts";
import { getChoices, normalize } from "./findArrived.ts";

/** What an edit can change, as far as a server gives it back the way it came. */
const summarize = (fields: ComposeFields) => ({
  text: normalize(fields.sensitive && fields.spoilerText, fields.status),
  isCovered: fields.sensitive || (fields.sensitiveMedia && fields.mediaAttachments.length > 0),
  language: fields.language,
  media: fields.mediaAttachments.map(({ id, description }) => [id, description?.trim() ?? ""]),
  choices: getChoices(fields.poll),
  isMultiple: fields.poll?.multiple,
  quoteApprovalPolicy: supportsNativeQuote() && fields.quoteApprovalPolicy,
});

/** Whether an edit of the post to these fields would change nothing. */
export const isSamePost = (fields: ComposeFields, post: ComposeFields): boolean =>
  isSameValue(summarize(fields), summarize(post));

/** Whether the post has what a try to send the form would have changed. Other devices may have edited it, too. */
export function isEditIn(form: ComposeForm, post: ComposeFields): boolean {
  const now = Object.entries(summarize(post));
  const [before, ...tries] = (form.toDraft().seen ?? []).map((seen) =>
    Object.values(summarize(applyDraft(post, seen))),
  );
  return tries.some((sent) => {
    const changed = now.filter((_, place) => !isSameValue(sent[place], before?.[place]));
    return changed.length > 0 && changed.every((each) => isSameValue(each[1], sent[now.indexOf(each)]));
  });
}
