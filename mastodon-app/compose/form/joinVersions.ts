import { mergeChanges } from "../../core/util/mergeChanges.ts";
import { normalize } from "../send/findArrived.ts";
import type { ComposeFields } from "./fields.ts";
import { isSameMedia, joinMedia } from "./joinMedia.ts";

type Version = Partial<ComposeFields>;

/** A content warning and its switch change together: half of each of two versions would hide the wrong thing, or nothing. */
const joinWarning = ({ sensitive, spoilerText, ...others }: Version) => ({
  ...others,
  warning: { sensitive, spoilerText: sensitive ? spoilerText : "" },
});

const getText = ({ status }: Version) => status;
const getWarning = (fields: Version) =>
  fields.status === undefined ? undefined : joinWarning(fields).warning.spoilerText;

/** Whether the server has a text by `now` that was never seen here, where the user wants another one. */
const isWrittenTwice = (known: readonly (string | undefined)[], now?: string, wanted?: string): boolean =>
  Boolean(now) &&
  wanted !== now &&
  known.every((text) => text !== undefined && normalize(text) !== normalize(now));

export interface JoinedVersion {
  fields: Version;
  /** A text, a warning or files were changed in both places: both versions are there, to choose from. */
  hasBoth: boolean;
}

/**
 * What a post should say that was changed here, to `wanted`, and elsewhere, to `now`.
 * @param seen are the published version that was seen here, and what was sent without an answer since.
 */
export function joinVersions(
  seen: readonly Version[],
  now: ComposeFields,
  wanted: ComposeFields,
): JoinedVersion {
  // What differs from any version is the user's doing: to take something back that was sent is a change, too.
  const { warning, ...others } = seen.reduce<ReturnType<typeof joinWarning>>(
    (joined, each) => mergeChanges(joinWarning(wanted), joinWarning(each), joined),
    joinWarning(now),
  );
  const known = [...seen, wanted];
  const hasBothTexts = isWrittenTwice(known.map(getText), now.status, others.status);
  const [newWarning, ownWarning] = [getWarning(now), warning.spoilerText];
  // One that was dropped here has nothing to choose from.
  const hasBothWarnings =
    Boolean(ownWarning) && isWrittenTwice(known.map(getWarning), newWarning, ownWarning);
  const seenMedia = seen.map(({ mediaAttachments }) => mediaAttachments ?? now.mediaAttachments);
  const { mediaAttachments: ownMedia = [] } = others;
  const mediaAttachments = joinMedia(seenMedia, now.mediaAttachments, ownMedia);
  return {
    fields: {
      ...others,
      ...warning,
      mediaAttachments,
      ...(hasBothTexts && { status: `${now.status}\n\n${others.status}` }),
      ...(hasBothWarnings && { spoilerText: `${newWarning} / ${ownWarning}` }),
    },
    hasBoth: hasBothTexts || hasBothWarnings || !isSameMedia(mediaAttachments, ownMedia),
  };
}
