/*
 * Draws a note's Markdown with the app's own components. The text is first prepared so that notes
 * on their own line become blocks and quotes end with their lines. It then goes to
 * MarkdownDocument with a table that names the component for each element. That table is built
 * from the event, whose tags supply the custom emoji and whose pubkey goes with each picture.
 */
import type { NostrEvent } from "nostr-tools/core";
import { type ComponentProps, type ReactNode, useMemo } from "react";
import { X_URL_REGEX, YOUTUBE_URL_REGEX } from "../../services/constants/patterns.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { HashtagLink } from "../inline/HashtagLink.tsx";
import { LightningInvoice } from "../inline/LightningInvoice.tsx";
import { XPostEmbed } from "../media/embeds/XPostEmbed.tsx";
import { YoutubeVideoEmbed } from "../media/embeds/YoutubeVideoEmbed.tsx";
import { ImageWithLightbox } from "../media/pictures/ImageWithLightbox.tsx";
import { EmbeddedNostrReference } from "./EmbeddedNostrReference.tsx";
import { endQuotes } from "./endQuotes.ts";
import { getCodePath } from "./getCodePath.ts";
import { isolateNoteReferenceLines } from "./isolateNoteReferenceLines.ts";
import { MarkdownDocument } from "./MarkdownDocument.tsx";

const Heading = ({ children }: { children?: ReactNode }) => (
  <div className="markdown-paragraph markdown-heading">{children}</div>
);

function MarkdownLink({ href, children }: ComponentProps<"a">) {
  // A link without a target is drawn as its bare label.
  if (!href) return children;
  // Codes are tried before web addresses: a target such as "npub1..." leads to a page of the app
  // and keeps its label, which the embeds and the external link below are not given.
  const path = getCodePath(href);
  if (path)
    return (
      <SecondaryPageLink to={path} className="inline-link" onClick={(event) => event.stopPropagation()}>
        {children}
      </SecondaryPageLink>
    );
  if (YOUTUBE_URL_REGEX.test(href)) return <YoutubeVideoEmbed url={href} />;
  if (X_URL_REGEX.test(href)) return <XPostEmbed url={href} />;
  return <ExternalLink url={href} justOpenLink />;
}

function createComponents(emojiInfos: EmojiInfo[], pubkey: string | undefined) {
  return {
    nostr: EmbeddedNostrReference,
    hashtag: ({ value }: { value: string }) => <HashtagLink hashtag={value} />,
    invoice: ({ value }: { value: string }) => <LightningInvoice invoice={value} />,
    emoji({ value }: { value: string }) {
      // The tag says "cat" where the text has ":cat:". A code that no tag defines is drawn as
      // written.
      const emoji = emojiInfos.find(({ shortcode }) => `:${shortcode}:` === value);
      return emoji ? <Emoji emoji={emoji} clickable /> : value;
    },
    a: MarkdownLink,
    img: ({ src = "", alt = "" }: ComponentProps<"img">) => (
      <ImageWithLightbox image={{ url: String(src), alt, ...(pubkey && { pubkey }) }} />
    ),
    h1: Heading,
    h2: Heading,
    h3: Heading,
    h4: Heading,
    h5: Heading,
    h6: Heading,
  };
}

interface MarkdownContentProps {
  content: string;
  event?: NostrEvent | undefined;
}

/** A note that was written in Markdown. */
export function MarkdownContent({ content, event }: MarkdownContentProps) {
  const text = useMemo(() => endQuotes(isolateNoteReferenceLines(content)), [content]);
  // The table has to stay the same object between drawings. BlockSlice is memoized by it, and new
  // inline functions are new component types to React, which would mount hashtags, pictures and
  // the like afresh.
  const components = useMemo(
    () => createComponents(getEmojiInfosFromEmojiTags(event?.tags), event?.pubkey),
    [event],
  );
  return <MarkdownDocument text={text} components={components} hasContentTokens />;
}
