import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../controls/container-link.ts";
import "../disclosures/moderation-warning.ts";
import "../text/plugin-rich-text.ts";
import { MAX_IMAGES, OG_CARD_SERVICE_URL } from "../../core/config.ts";
import {
  cdnImageUrl,
  doHideAuthorOnUnauthenticated,
  formatHandle,
  getHidingLabel,
  getLabelNameAndDescription,
  getRKey,
  hasValidHandle,
} from "../../core/dataHelpers.ts";
import { infoIconTemplate, playIconTemplate } from "../../core/icons.ts";
import { getPermalinkForList, getPermalinkOrigin, linkToFeed, linkToPost } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type {
  JoinLinkPreview,
  LabelDecision,
  PostRecord,
  PostView,
  QuotedRecordView,
} from "../../core/wire.ts";
import type { PostPlugins } from "../drawing/collaborators.ts";
import type { WithoutCreator } from "../lists/feedRows.ts";
import { stopClick } from "../media/gif.ts";
import {
  externalTemplate,
  imageCarouselTemplate,
  imagesTemplate,
  type PostImage,
  videoTemplate,
} from "../media/mediaEmbeds.ts";
import { getAltText } from "../media/mediaSizes.ts";
import { avatarTemplate } from "../people/avatar.ts";
import { getTextLanguage } from "../text/textLanguage.ts";
import { authorBadgesTemplate } from "./badges.ts";
import { chatJoinLinkEmbedTemplate } from "./chatJoinLinkEmbed.ts";
import { keepToggleClickInside, moderationWarningTemplate } from "./coveredContent.ts";
import { postHeaderTextTemplate } from "./postHeaderText.ts";

export { gifExternalTemplate } from "../media/gif.ts";

type PostEmbedView = NonNullable<PostView["embed"]>;
interface JoinLinkEmbedView {
  $type: "chat.bsky.embed.joinLink#view";
  joinLinkPreview?: JoinLinkPreview | null;
}
export type EmbedView = PostEmbedView | JoinLinkEmbedView;
/** What a record embed can hold; the network adds kinds over time. */
export type EmbeddedRecord = Extract<PostEmbedView, { $type: "app.bsky.embed.record#view" }>["record"];
type StarterPack = Extract<EmbeddedRecord, { $type: "app.bsky.graph.defs#starterPackViewBasic" }>;
type Feed = Extract<EmbeddedRecord, { $type: "app.bsky.feed.defs#generatorView" }>;
type List = Extract<EmbeddedRecord, { $type: "app.bsky.graph.defs#listView" }>;
type Markup = TemplateResult | typeof nothing;

interface Surroundings {
  lazyLoadImages?: boolean;
  isAuthenticated?: boolean;
  pluginService?: PostPlugins | null | undefined;
}
/** The quoted post with what the data layer has added to it. */
type QuotedPost = QuotedRecordView & {
  badgeLabels?: LabelDecision[];
  contentLabel?: LabelDecision | null;
  mediaLabel?: LabelDecision | null;
};

interface GalleryItem extends Omit<PostImage, "thumb"> {
  $type?: string;
  thumbnail: string;
}

function galleryItemsToImages(items: readonly GalleryItem[] | null | undefined): PostImage[] {
  return (items ?? [])
    .filter(({ $type }) => $type === undefined || $type === "app.bsky.embed.gallery#viewImage")
    .map(({ thumbnail, ...image }) => ({ ...image, thumb: thumbnail }));
}

function mediaLabelTemplate(mediaLabel: LabelDecision | null | undefined, media: unknown): TemplateResult {
  return mediaLabel ? moderationWarningTemplate({ ...mediaLabel, children: media }) : html`${media}`;
}

/** Draws whatever a post or a message carries besides its text. */
export function postEmbedTemplate({
  embed,
  mediaLabel,
  lazyLoadImages = false,
  isAuthenticated = false,
  currentConvoId = null,
  pluginService,
}: Surroundings & {
  embed: EmbedView | null | undefined;
  mediaLabel?: LabelDecision | null | undefined;
  currentConvoId?: string | null;
}): Markup {
  if (!embed) return nothing;
  const surroundings = { lazyLoadImages, isAuthenticated, pluginService };
  switch (embed.$type) {
    case "app.bsky.embed.record#view":
      return recordEmbedTemplate({ record: embed.record, ...surroundings });
    case "app.bsky.embed.recordWithMedia#view":
      return html`${postEmbedTemplate({
        embed: embed.media,
        mediaLabel,
        lazyLoadImages,
        isAuthenticated,
      })}${recordEmbedTemplate({ record: embed.record.record, ...surroundings })}`;
    case "app.bsky.embed.video#view":
      return mediaLabelTemplate(mediaLabel, videoTemplate(embed));
    case "app.bsky.embed.images#view":
      return embed.images?.length
        ? mediaLabelTemplate(mediaLabel, imagesTemplate(embed.images, lazyLoadImages))
        : nothing;
    case "app.bsky.embed.gallery#view": {
      const images = galleryItemsToImages(embed.items as readonly GalleryItem[]);
      if (images.length === 0) return nothing;
      const media =
        images.length === 1 ? imagesTemplate(images, lazyLoadImages) : imageCarouselTemplate(images);
      return mediaLabelTemplate(mediaLabel, media);
    }
    case "app.bsky.embed.external#view":
      return mediaLabelTemplate(mediaLabel, externalTemplate(embed, lazyLoadImages));
    case "chat.bsky.embed.joinLink#view":
      return chatJoinLinkEmbedTemplate({ embed, currentConvoId });
    default: {
      const unknown: { $type?: string } = embed;
      console.warn(`Embed type not supported: ${unknown.$type}`);
      return nothing;
    }
  }
}

function tombstoneTemplate(text: string): TemplateResult {
  return html`<div class="quoted-post tombstone">${infoIconTemplate()}<span>${text}</span></div>`;
}

export function recordEmbedTemplate({
  record,
  condensed = false,
  ...surroundings
}: Surroundings & {
  record: EmbeddedRecord | { $type: string } | null | undefined;
  condensed?: boolean;
}): Markup {
  if (!record) return nothing;
  const known = record as EmbeddedRecord | { $type: "app.bsky.feed.defs#notFoundPost" };
  switch (known.$type) {
    case "app.bsky.embed.record#viewRecord":
      return !surroundings.isAuthenticated && doHideAuthorOnUnauthenticated(known.author)
        ? tombstoneTemplate("Blocked")
        : quotedPostTemplate({ quotedPost: known, condensed, ...surroundings });
    case "app.bsky.embed.record#viewBlocked":
      return tombstoneTemplate("Blocked");
    case "app.bsky.embed.record#viewDetached":
      return tombstoneTemplate("Removed by author");
    case "app.bsky.feed.defs#notFoundPost":
    case "app.bsky.embed.record#viewNotFound":
      return tombstoneTemplate("Deleted");
    case "app.bsky.graph.defs#starterPackViewBasic":
      return starterPackTemplate(known);
    case "app.bsky.feed.defs#generatorView":
      return feedGeneratorTemplate(known);
    case "app.bsky.graph.defs#listView":
      return listTemplate(known);
    default:
      console.warn(`Record embed type not supported: ${record.$type}`);
      return nothing;
  }
}

/** Why a quoted post is covered. The last reason that holds is the one that is named. */
function getQuoteWarning(post: QuotedPost): { label: string; iconStyle: string } | null {
  const { contentLabel } = post;
  if (contentLabel && contentLabel.visibility !== "ignore") {
    const { name } = getLabelNameAndDescription(contentLabel.labelDefinition, "en");
    const isAccountLabel = contentLabel.label.uri === post.author.did;
    return { label: isAccountLabel ? `${name} (Account)` : name, iconStyle: "info" };
  }
  const closedEye = (label: string) => ({ label, iconStyle: "closed-eye" });
  if (post.author.viewer?.muted) return closedEye("Muted Account");
  if (post.isHidden) return closedEye("Post hidden by you");
  if (post.hasMutedWord) return closedEye("Hidden by muted word");
  const hiding = getHidingLabel(post);
  return hiding && closedEye(getLabelNameAndDescription(hiding.labelDefinition).name);
}

/** Quotes inside quotes are left out when they would show nothing that a reader wants. */
function showNestedEmbed(embed: PostEmbedView): boolean {
  if (embed.$type !== "app.bsky.embed.record#view") return true;
  const { record } = embed;
  if (record.$type !== "app.bsky.embed.record#viewRecord") return false;
  const { text } = record.value as { text?: string };
  return Boolean(text) && !record.author.viewer?.muted;
}

function condensedMediaTemplate(embed: PostEmbedView, lazyLoadImages: boolean): Markup {
  const loading = lazyLoadImages ? "lazy" : "eager";
  if (embed.$type === "app.bsky.embed.images#view") {
    return html`<div class="condensed-media">
      ${embed.images
        .slice(0, MAX_IMAGES)
        .map(
          (image) =>
            html`<img src=${cdnImageUrl(image.thumb)} alt=${getAltText(image)} loading=${loading} />`,
        )}
    </div>`;
  }
  if (embed.$type === "app.bsky.embed.video#view") {
    return html`<div class="condensed-media condensed-video">
      ${embed.thumbnail ? html`<img src=${embed.thumbnail} alt=${getAltText(embed)} loading=${loading} />` : nothing}
      ${playIconTemplate()}
    </div>`;
  }
  return nothing;
}

export function quotedPostTemplate({
  quotedPost,
  lazyLoadImages = false,
  isAuthenticated = false,
  condensed = false,
  pluginService,
}: Surroundings & { quotedPost: QuotedPost | null | undefined; condensed?: boolean }): TemplateResult {
  if (!quotedPost) return html`<div class="quoted-post tombstone">Post not found</div>`;
  const { author, uri } = quotedPost;
  const { text = "", facets, langs } = quotedPost.value as Partial<PostRecord>;
  const [firstEmbed] = (quotedPost.embeds ?? []) as PostEmbedView[];
  const embed = firstEmbed?.$type === "app.bsky.embed.recordWithMedia#view" ? firstEmbed.media : firstEmbed;
  const content = html`<div class="quoted-post-header">
      ${avatarTemplate({ author, lazyLoad: lazyLoadImages })}
      ${postHeaderTextTemplate({ author, timestamp: quotedPost.indexedAt, enableProfileLink: false })}
    </div>
    ${authorBadgesTemplate({ badgeLabels: quotedPost.badgeLabels, did: author.did, pluginService })}
    ${
      text
        ? html`<plugin-rich-text
            lang=${getTextLanguage(langs)}
            .pluginService=${pluginService}
            .text=${text}
            .facets=${facets}
            .transformContext=${{ surface: "quotedPost", uri, did: author.did ?? null }}
            truncate-urls
          ></plugin-rich-text>`
        : nothing
    }
    ${embed && condensed ? condensedMediaTemplate(embed, lazyLoadImages) : nothing}
    ${
      embed && !condensed && showNestedEmbed(embed)
        ? postEmbedTemplate({
            embed,
            mediaLabel: quotedPost.mediaLabel,
            lazyLoadImages,
            isAuthenticated,
            pluginService,
          })
        : nothing
    }`;
  const warning = getQuoteWarning(quotedPost);
  const body = warning
    ? html`<moderation-warning label=${warning.label} icon-style=${warning.iconStyle} @click=${keepToggleClickInside}
        >${content}</moderation-warning
      >`
    : content;
  // The warning reads its label once.
  return html`<container-link href=${linkToPost(quotedPost)}>
    <div class=${classnames("quoted-post", { condensed })}>${keyed(`${uri} ${warning?.label ?? ""}`, body)}</div>
  </container-link>`;
}

const idOf = (profile: { did: string; handle: string }) =>
  hasValidHandle(profile) ? profile.handle : profile.did;

function recordCardTemplate(card: {
  image: string;
  imageAlt: string;
  title: string;
  subtitle: string;
  description?: string | undefined;
  className: string;
}): TemplateResult {
  return html`<img class=${card.className} src=${card.image} alt=${card.imageAlt} loading="lazy" decoding="async" />
    <div class="record-card-text">
      <div class="record-card-title" dir="auto">${card.title}</div>
      <div class="secondary-text">${card.subtitle}</div>
      ${card.description ? html`<div class="record-card-description" dir="auto">${card.description}</div>` : nothing}
    </div>`;
}

function starterPackTemplate(pack: StarterPack): TemplateResult {
  const { name = "", description } = pack.record as { name?: string; description?: string };
  const { creator } = pack;
  const rkey = getRKey(pack);
  return html`<a
    class="record-card starter-pack-card"
    href=${`${getPermalinkOrigin()}/starter-pack/${idOf(creator)}/${rkey}`}
    target="_blank"
    rel="noopener"
    data-external="true"
    @click=${stopClick}
    >${recordCardTemplate({
      className: "record-card-banner",
      image: `${OG_CARD_SERVICE_URL}/start/${creator.did}/${rkey}`,
      imageAlt: name,
      title: name,
      subtitle: `Starter pack by ${formatHandle(creator)}`,
      description,
    })}</a
  >`;
}

function feedGeneratorTemplate(feed: Feed): TemplateResult {
  return html`<a class="record-card" href=${linkToFeed(feed)}
    >${recordCardTemplate({
      className: "record-card-avatar",
      image: feed.avatar ? cdnImageUrl(feed.avatar) : "/img/feed-avatar-fallback.svg",
      imageAlt: feed.displayName,
      title: feed.displayName,
      subtitle: `Feed by ${formatHandle(feed.creator)}`,
    })}</a
  >`;
}

function listTemplate(list: WithoutCreator<List>): TemplateResult {
  return html`<a
    class="record-card"
    href=${getPermalinkForList(list)}
    target="_blank"
    rel="noopener"
    data-external="true"
    @click=${stopClick}
    >${recordCardTemplate({
      className: "record-card-avatar",
      image: list.avatar ? cdnImageUrl(list.avatar) : "/img/list-avatar-fallback.svg",
      imageAlt: list.name,
      title: list.name,
      subtitle: list.creator ? `List by ${formatHandle(list.creator)}` : "List",
    })}</a
  >`;
}
