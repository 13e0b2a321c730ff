import { LINK_CARD_SERVICE_URL } from "../../../core/config.ts";
import { type DetectedFacet, endsWithGap } from "../../../core/richText/facetHelpers.ts";
import { graphemeCount, sanitizeUri } from "../../../core/utils.ts";
import {
  parseRecordLink,
  requireQuotable,
  resolveRecordFromLink,
} from "../../../dataLayer/posting/embedHelpers.ts";
import type { RichTextInputDetail } from "../../text-input/rich-text-input.ts";
import type { Composer } from "./composer.ts";
import type { PostState } from "./postState.ts";

/** More than this at once is not typed by hand. */
const BULK_GRAPHEMES = 8;
const CARD_PATIENCE_MS = 15_000;
/** Anything else at a link is more likely what was written right behind it. */
const PLAIN_LINK = /^[\w:/?#@&=%+.~,;-]*[\w/=]$/;

const getLinkUrls = (facets: readonly DetectedFacet[]): string[] =>
  facets.flatMap(({ features: [feature] }) =>
    feature?.$type === "app.bsky.richtext.facet#link" ? [feature.uri] : [],
  );

function isBulkInsertion({ text, inputType }: RichTextInputDetail, previousText: string): boolean {
  if (inputType === "insertFromPaste" || inputType === "insertFromDrop") return true;
  return (
    text.length - previousText.length > BULK_GRAPHEMES &&
    graphemeCount(text) - graphemeCount(previousText) > BULK_GRAPHEMES
  );
}

/**
 * The card leads where the text does, also while its link is being corrected there. One whose link was taken out
 * leads where it did.
 */
function followLink(
  { external, externalLinkUrl, unresolvedFacets }: PostState,
  urls: readonly string[],
): Partial<PostState> {
  if (!external || !externalLinkUrl || urls.includes(external.url)) return {};
  const urlsBefore = getLinkUrls(unresolvedFacets);
  const position = urlsBefore.findIndex((url) => url.startsWith(external.url));
  const corrected = urls.length === urlsBefore.length ? urls[position] : undefined;
  if (corrected && (!PLAIN_LINK.test(corrected) || parseRecordLink(corrected))) return {};
  const url = corrected ?? externalLinkUrl;
  const title = external.title === external.url ? url : external.title;
  return { external: { ...external, url, title } };
}

/** More than any card shows. Some pages describe themselves by whole books, which no server takes in a post. */
const MAX_CARD_TEXT_LENGTH = 1000;
const readText = (value: unknown): string => (typeof value === "string" ? value : "");
const readCardText = (value: unknown): string =>
  readText(value).slice(0, MAX_CARD_TEXT_LENGTH).toWellFormed();

/** Follows what is typed, and turns links in it into a card or a quote. */
export class LinkEmbeds {
  readonly #composer: Composer;

  constructor(composer: Composer) {
    this.#composer = composer;
  }

  get #composition() {
    return this.#composer.composition;
  }

  handleInput(postId: string, input: RichTextInputDetail): void {
    const before = this.#composition.getPost(postId);
    if (!before) return;
    const { text, facets } = input;
    const changes = { text, unresolvedFacets: facets };
    if (this.#composition.isWritingTexts) {
      this.#composition.patchPost(postId, changes);
      return;
    }
    const urls = getLinkUrls(facets);
    // Phone keyboards report a change when they merely let go of a word.
    if (text === before.text) this.#composition.patchPost(postId, changes);
    else this.#composition.editPost(postId, { ...changes, ...followLink(before, urls) });

    const didFacetsChange = JSON.stringify(before.unresolvedFacets) !== JSON.stringify(facets);
    const isCommit = endsWithGap(text);
    if ((!didFacetsChange && isCommit) || isBulkInsertion(input, before.text)) {
      this.#reloadCorrectedCard(postId);
      for (const url of urls) this.#embedLink(postId, url);
    }
    if (didFacetsChange) {
      // A link that was deleted can become a card or quote again when it is written anew.
      const { rejectedLinkEmbeds } = before;
      for (const url of rejectedLinkEmbeds) if (!urls.includes(url)) rejectedLinkEmbeds.delete(url);
    }
  }

  #reloadCorrectedCard(postId: string): void {
    const { external, externalLinkUrl } = this.#composition.getPost(postId) ?? {};
    if (!external || external.url === externalLinkUrl) return;
    this.#composition.patchPost(postId, { externalLinkUrl: external.url });
    void this.loadExternalLinkEmbedPreview(postId);
  }

  #embedLink(postId: string, url: string): void {
    const post = this.#composition.getPost(postId);
    if (!post) return;
    if (post.externalLinkUrl || post.gif) {
      post.rejectedLinkEmbeds.add(url);
    } else if (post.rejectedLinkEmbeds.has(url)) {
      return;
    } else if (!parseRecordLink(url)) {
      this.#composition.patchPost(postId, { externalLinkUrl: url });
      void this.loadExternalLinkEmbedPreview(postId);
    } else if (!post.quotedRecord && !post.quotedRecordUrl) {
      this.#composition.patchPost(postId, { quotedRecordUrl: url });
      void this.loadQuotedRecordFromLink(postId);
    }
  }

  /** For a thread that was taken over from an earlier page, which may have been waiting for a card or a quote. */
  resumeLoading(): void {
    for (const { id, external, externalLinkUrl, quotedRecord, quotedRecordUrl } of this.#composition.posts) {
      const isCardBare = external?.url === externalLinkUrl && external?.title === externalLinkUrl;
      if (externalLinkUrl && isCardBare) void this.loadExternalLinkEmbedPreview(id);
      if (quotedRecordUrl && !quotedRecord) void this.loadQuotedRecordFromLink(id);
    }
  }

  async loadQuotedRecordFromLink(postId: string): Promise<void> {
    const url = this.#composition.getPost(postId)?.quotedRecordUrl;
    if (!url) return;
    const isWanted = () => this.#composition.getPost(postId)?.quotedRecordUrl === url;
    try {
      const quotedRecord = await resolveRecordFromLink(url, this.#composer);
      await requireQuotable(quotedRecord.uri, this.#composer.dataLayer.declarative);
      if (isWanted()) this.#composition.patchPost(postId, { quotedRecord, unrestoredQuote: null });
    } catch (error) {
      console.warn("Error loading record embed from link: ", error);
      this.#composition.getPost(postId)?.rejectedLinkEmbeds.add(url);
      if (isWanted()) this.#composition.patchPost(postId, { quotedRecordUrl: null });
    }
  }

  /** Shows the bare address first; what the service says of the page is filled in. */
  async loadExternalLinkEmbedPreview(postId: string): Promise<void> {
    const url = this.#composition.getPost(postId)?.externalLinkUrl;
    if (!url) return;
    this.#composition.patchPost(postId, { external: { url, title: url, description: "", image: "" } });
    const patchCard = (change: Partial<NonNullable<PostState["external"]>>): boolean => {
      const post = this.#composition.getPost(postId);
      if (!post?.external || post.externalLinkUrl !== url) return false;
      this.#composition.patchPost(postId, { external: { ...post.external, ...change } });
      return true;
    };
    try {
      const service = `${LINK_CARD_SERVICE_URL}/v1/extract?url=${encodeURIComponent(url)}`;
      const response = await fetchWithoutUser(service);
      if (!response.ok) return;
      const answer = (await response.json()) as Record<string, unknown> | null;
      const title = readCardText(answer?.title);
      const description = readCardText(answer?.description);
      if (!patchCard({ ...(title && { title }), ...(description && { description }) })) return;
      const image = sanitizeUri(readText(answer?.image));
      if (image && (await canLoad(image))) patchCard({ image });
    } catch (error) {
      console.warn("Error loading external link embed preview: ", error);
    }
  }

  handleExternalLinkEmbedPreviewClose(postId: string): void {
    this.#composition.editPost(postId, dropLinkCard);
  }

  handleQuotedEmbedPreviewClose(postId: string): void {
    this.#composition.editPost(postId, { quotedRecord: null, quotedRecordUrl: null, unrestoredQuote: null });
  }
}

/** Takes the card away for good: its link stays in the text as a link. */
export function dropLinkCard({ external, rejectedLinkEmbeds }: PostState): Partial<PostState> {
  if (external) rejectedLinkEmbeds.add(external.url);
  return { external: null, externalLinkUrl: null };
}

const fetchWithoutUser = (url: string): Promise<Response> =>
  fetch(url, { credentials: "omit", signal: AbortSignal.timeout(CARD_PATIENCE_MS) });

/** The picture is sent along only when it can be had. */
async function canLoad(image: string): Promise<boolean> {
  try {
    return (await fetchWithoutUser(image)).ok;
  } catch {
    return false;
  }
}
