import type { mastodon } from "masto";
import { escapeHTML } from "../../../core/content/escapeHTML.ts";
import type { StoredStatus } from "../../../core/state/states.ts";

/** A post that waits on the server. Its parameters are those it was written with. */
export type ScheduledStatus = Omit<mastodon.v1.ScheduledStatus, "params"> & {
  params: {
    text: string;
    inReplyToId?: string | null;
    language?: string | null;
    poll?: { options: string[]; expiresIn: number | string; multiple?: boolean } | null;
    sensitive?: boolean | null;
    spoilerText?: string | null;
    visibility?: mastodon.v1.StatusVisibility | null;
    quotedStatusId?: string | null;
    quoteApprovalPolicy?: string | null;
  };
};

/** As much of a post as there is before it is one, for the view of posts. */
export function toStatus({ id, params, mediaAttachments, scheduledAt }: ScheduledStatus): StoredStatus {
  const { text, poll, ...rest } = params;
  const status = {
    ...rest,
    id,
    text,
    content: `<p>${escapeHTML(text ?? "")}</p>`,
    mediaAttachments: mediaAttachments ?? [],
    ...(poll && {
      poll: {
        ...poll,
        // It runs from the moment when the post goes out.
        expiresAt: new Date(Date.parse(scheduledAt) + Number(poll.expiresIn) * 1000).toISOString(),
        options: poll.options.map((title) => ({ title, votesCount: 0 })),
      },
    }),
  };
  // It has no author, no date and no counts yet.
  return status as unknown as StoredStatus;
}
