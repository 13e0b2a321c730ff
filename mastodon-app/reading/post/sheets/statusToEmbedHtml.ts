import type { EmojiPicture } from "../../../core/content/customEmoji.ts";
import { emojifyNodes } from "../../../core/content/emojifyText.ts";
import { safeHref } from "../../../core/content/safeHref.ts";
import { parseSafely } from "../../../core/content/sanitizeHTML.ts";
import { readHandle } from "../../../core/kit/people/handle.ts";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { getStatus, statusKey } from "../../../core/state/statuses.ts";
import { type Attachment, getMediaKind, getPreview } from "../../media/mediaKind.ts";
import { formatHtml } from "./formatHtml.ts";

const MAX_DEPTH = 2;

type Attributes = Record<string, string | number | boolean | null | undefined>;

/** Elements outside of the page: nothing in them loads or runs. */
const inert = document.implementation.createHTMLDocument("");

function element(
  name: string,
  attributes: Attributes = {},
  ...children: (Node | string | false)[]
): HTMLElement {
  const made = inert.createElement(name);
  for (const [key, value] of Object.entries(attributes)) {
    if (value === undefined || value === null || value === false || value === "") continue;
    made.setAttribute(key, value === true ? "" : String(value));
  }
  made.append(...children.filter((child) => child !== false));
  return made;
}

function withEmojis(nodes: DocumentFragment, emojis: readonly EmojiPicture[] | undefined): DocumentFragment {
  emojifyNodes(nodes, emojis ?? []);
  return nodes;
}

function writeText(text: string): DocumentFragment {
  const nodes = inert.createDocumentFragment();
  nodes.append(text);
  return nodes;
}

/** The file where it lives, so that it outlasts the copy of the user's own server. */
export const getFileAddress = ({ remoteUrl, url }: Attachment) => safeHref(remoteUrl) ?? safeHref(url);

function createFigure(media: Attachment): HTMLElement {
  const { description, meta } = media;
  const file = getFileAddress(media);
  const preview = safeHref(media.previewRemoteUrl) ?? safeHref(getPreview(media));
  const { small, original } = (meta ?? {}) as Record<string, { width?: number; height?: number } | undefined>;
  const size = { width: small?.width ?? original?.width, height: small?.height ?? original?.height };
  const caption = Boolean(description) && element("figcaption", {}, description ?? "");
  const kind = getMediaKind(media, false);
  if (kind === "image") {
    const attributes = { src: preview ?? file, ...size, alt: description, loading: "lazy" };
    return element("figure", {}, element("img", attributes));
  }
  if (kind === "video") {
    const attributes = {
      src: file,
      ...size,
      controls: true,
      preload: "auto",
      poster: preview,
      loading: "lazy",
    };
    return element("figure", {}, element("video", attributes), caption);
  }
  if (kind === "audio") {
    return element("figure", {}, element("audio", { src: file, controls: true, preload: "auto" }), caption);
  }
  return element("figure", {}, element("a", { href: file }, `📄 ${description || file || ""}`));
}

/** Only what anybody may read goes into a page for everybody. */
function listQuotes(
  post: StoredStatus,
  instance: string,
): readonly { post: StoredStatus; instance: string }[] {
  const entries = states.statusQuotes[statusKey(post.id, instance) ?? ""] ?? [];
  const seen = new Set<string | undefined>();
  return entries.flatMap((entry) => {
    const url = entry && "url" in entry ? entry.url : undefined;
    if (!entry?.id || seen.has(url)) return [];
    seen.add(url);
    const server = entry.instance ?? instance;
    const quoted = getStatus(entry.id, server);
    const isOpen = quoted?.visibility === "public" || quoted?.visibility === "unlisted";
    return quoted && isOpen ? [{ post: quoted, instance: server }] : [];
  });
}

function createBlockquote(post: StoredStatus, instance: string, depth: number): HTMLElement {
  const { content, emojis, spoilerText, language, url, createdAt, poll, mediaAttachments, account } = post;
  const href = safeHref(url);
  const created = new Date(createdAt || Number.NaN);
  const isDated = !Number.isNaN(created.getTime());
  const body = [
    withEmojis(parseSafely(content), emojis),
    ...(depth <= MAX_DEPTH
      ? listQuotes(post, instance).map((quote) => createBlockquote(quote.post, quote.instance, depth + 1))
      : []),
    ...(poll?.options?.length
      ? [
          element("p", {}, "📊:"),
          element(
            "ul",
            {},
            ...poll.options.map(({ title, votesCount }) =>
              element("li", {}, typeof votesCount === "number" ? `${title} (${votesCount})` : title),
            ),
          ),
        ]
      : []),
    ...(mediaAttachments ?? []).map(createFigure),
  ];
  const footer = element(
    "footer",
    {},
    "— ",
    withEmojis(writeText(account.displayName || account.username || ""), account.emojis),
    ` (@${readHandle(account.acct).title.replace(/^@/, "")})`,
    isDated && " ",
    isDated &&
      element("a", { href }, element("time", { datetime: created.toISOString() }, created.toLocaleString())),
  );
  return element(
    "blockquote",
    { lang: language, cite: href, "data-source": "fediverse" },
    ...(spoilerText ? [element("details", {}, element("summary", {}, spoilerText), ...body)] : body),
    footer,
  );
}

/** A post as HTML for other pages: static, without scripts and styles. */
export const statusToEmbedHtml = (post: StoredStatus, instance: string, depth = 0): string =>
  formatHtml(createBlockquote(post, instance, depth));
