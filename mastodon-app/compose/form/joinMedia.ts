import { isSameValue } from "../../core/util/isSameValue.ts";
import type { ComposeAttachment } from "./fields.ts";

type Media = readonly ComposeAttachment[];

/** Once the server has a file it knows it only by its own id. */
const find = (media: Media, { id, uid }: ComposeAttachment) =>
  media.find((each) => (id ? each.id === id : each.uid === uid));

const getText = (attachment?: ComposeAttachment) => attachment?.description?.trim() ?? "";

const summarize = (media: Media) => media.map((each) => [each.id ?? each.uid, getText(each)]);

export const isSameMedia = (a: Media, b: Media): boolean => isSameValue(summarize(a), summarize(b));

/**
 * What a post should have whose files were changed here, to `wanted`, and elsewhere, to `now`: what was added in either place,
 * nothing that was taken away in one, and both descriptions of a file that was described twice.
 * @param known are the published version that was seen here, and what was sent without an answer since.
 */
export function joinMedia(known: readonly Media[], now: Media, wanted: Media): Media {
  if (known.some((media) => isSameMedia(media, now))) return wanted;

  function takeOver(own: ComposeAttachment): Media {
    const ownText = getText(own);
    const seen = known.map((media) => find(media, own));
    // What differs from any version is the user's doing.
    const isOwn = seen.some((each) => !each || getText(each) !== ownText);
    const other = find(now, own);
    if (!other) return isOwn ? [own] : [];
    const text = getText(other);
    if (text === ownText || seen.some((each) => each && getText(each) === text)) return [own];
    return [{ ...own, description: isOwn ? `${text}\n\n${ownText}`.trim() : text }];
  }
  const isNew = (other: ComposeAttachment) => ![...known, wanted].some((media) => find(media, other));
  return [...wanted.flatMap(takeOver), ...now.filter(isNew)];
}
