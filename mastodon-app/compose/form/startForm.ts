import { getQuotePolicy, supportsNativeQuote } from "../../core/api/features.ts";
import type { Visibility } from "../../core/kit/visibility.ts";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import { getCurrentAccount } from "../../core/storage/accounts.ts";
import { getPreferences } from "../../core/storage/preferences.ts";
import { store } from "../../core/storage/store.ts";
import {
  type ComposeFields,
  isQuotePolicy,
  isVisibility,
  readAttachments,
  readPoll,
  type Status,
} from "./fields.ts";
import { DEFAULT_LANGUAGE, findLanguage, normalizeLanguageCode } from "./languages.ts";

function createFields(): ComposeFields {
  return {
    status: "",
    spoilerText: "",
    sensitive: false,
    sensitiveMedia: false,
    visibility: "public",
    language: store.session.get("currentLanguage") || DEFAULT_LANGUAGE,
    poll: null,
    mediaAttachments: [],
    scheduledAt: null,
    quoteApprovalPolicy: "public",
  };
}

const getPreferredLanguage = () => findLanguage(getPreferences()["posting:default:language"]);

function getPreferredVisibility() {
  const preferred = getPreferences()["posting:default:visibility"]?.toLowerCase();
  return isVisibility(preferred) ? preferred : undefined;
}

/** What the user has chosen on the server for all that they write, answers too. */
function readHabits(visibility: Visibility): Pick<ComposeFields, "sensitiveMedia" | "quoteApprovalPolicy"> {
  const preferences = getPreferences();
  const policy = preferences["posting:default:quote_policy"]?.toLowerCase();
  const isClosed = visibility === "private" || visibility === "direct";
  return {
    sensitiveMedia: preferences["posting:default:sensitive"] === true,
    quoteApprovalPolicy: isClosed ? "nobody" : isQuotePolicy(policy) ? policy : "public",
  };
}

/** As open as the answered post, but whoever writes for few doesn't answer before everybody by a slip. */
function chooseReplyVisibility({ visibility }: Status): Visibility {
  const preferred = getPreferredVisibility();
  const isForFew = preferred === "private" || preferred === "direct";
  const isChoice = visibility === "public" || (visibility === "unlisted" && isForFew);
  return (isChoice && preferred) || visibility;
}

/** Whom an answer mentions: its author first, everybody once, never the writer. */
function listMentioned({ account, mentions }: Status): string[] {
  const own = getCurrentAccount()?.info.acct;
  const all = new Set([account.acct, ...mentions.map(({ acct }) => acct)]);
  return [...all].filter((acct) => acct !== own);
}

interface Start {
  fields: ComposeFields;
  /** The end of the text, where writing goes on before it */
  tail?: string;
}

function startReply(post: Status, replyMode: ComposeRequest["replyMode"]): Start {
  const mentioned = listMentioned(post);
  const author = `@${post.account.acct} `;
  const others = mentioned.filter((acct) => acct !== post.account.acct).map((acct) => `@${acct}`);
  const visibility = chooseReplyVisibility(post);
  const fields: ComposeFields = {
    ...createFields(),
    ...readHabits(visibility),
    spoilerText: post.spoilerText,
    sensitive: Boolean(post.spoilerText),
    visibility,
    language: normalizeLanguageCode(post.language) ?? getPreferredLanguage() ?? DEFAULT_LANGUAGE,
  };
  if (mentioned.length === 0) return { fields };
  if (replyMode === "author-first" && others.length > 0) {
    const tail = `\n\n${others.join(" ")}`;
    return { fields: { ...fields, status: author + tail }, tail };
  }
  const isToAuthor = replyMode === "author-only" || replyMode === "author-first";
  const everybody = `${mentioned.map((acct) => `@${acct}`).join(" ")} `;
  return { fields: { ...fields, status: isToAuthor ? author : everybody } };
}

function startPost(): Start {
  const fields = createFields();
  const visibility = getPreferredVisibility() ?? fields.visibility;
  return {
    fields: {
      ...fields,
      ...readHabits(visibility),
      visibility,
      language: getPreferredLanguage() ?? fields.language,
      sensitive: getPreferences()["posting:default:sensitive"] === true,
    },
  };
}

/** What the form begins with before a draft is laid over it. */
export function startForm({ replyToStatus, replyMode, editStatus }: ComposeRequest): Start {
  if (replyToStatus) return startReply(replyToStatus, replyMode);
  // Nothing of a published post stands in the form until its text has come.
  return editStatus ? { fields: createFields() } : startPost();
}

/** A post as it was written */
export interface PostSource {
  text: string;
  spoilerText: string;
  contentType?: string;
}

/** The fields of a published post, whose text and warning come from its source. */
export function readPost(post: Status, source: PostSource): ComposeFields {
  const policy = supportsNativeQuote() ? getQuotePolicy(post.quoteApproval) : undefined;
  return {
    ...createFields(),
    status: source.text,
    spoilerText: source.spoilerText,
    // Some servers know warnings for posts whose media aren't covered.
    sensitive: post.sensitive || Boolean(source.spoilerText),
    sensitiveMedia: post.sensitive,
    visibility: post.visibility,
    language: post.language || getPreferredLanguage() || DEFAULT_LANGUAGE,
    poll: readPoll(post.poll),
    mediaAttachments: readAttachments(post.mediaAttachments),
    ...(isQuotePolicy(policy) && { quoteApprovalPolicy: policy }),
    ...(source.contentType && { contentType: source.contentType }),
  };
}
