import type { NostrEvent } from "nostr-tools/core";
import { memo, useMemo } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { getImetaInfosFromEvent } from "../../services/events/imeta.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { ShowMediaButton } from "../inline/ShowMediaButton.tsx";
import { WebPreview } from "../previews/WebPreview.tsx";
import type { ContentNode, ContentParser } from "../tokens/contentNode.ts";
import { parseContent } from "../tokens/parseContent.ts";
import {
  bareEventParser,
  bareMentionParser,
  emojiParser,
  eventParser,
  hashtagParser,
  invoiceParser,
  mentionParser,
  urlParser,
  websocketUrlParser,
} from "../tokens/parsers.ts";
import { sliceInParts } from "../tokens/sliceNodes.ts";
import { type ContentDetails, ContentSlice } from "./ContentSlice.tsx";
import { isEmojiOnly } from "./isEmojiOnly.ts";
import { useReadPart, useShownSlices } from "./useShownSlices.ts";

const PARSERS: ContentParser[] = [
  eventParser,
  mentionParser,
  urlParser,
  invoiceParser,
  websocketUrlParser,
  bareEventParser,
  bareMentionParser,
  hashtagParser,
  emojiParser,
];

/** The first slices, still in their parts. */
function takeSlices(parts: ContentNode[][][], count: number): ContentNode[][][] {
  const taken: ContentNode[][][] = [];
  let rest = count;
  for (const part of parts) {
    if (rest <= 0) break;
    // The same list as before when it is whole: it isn't drawn again.
    taken.push(rest < part.length ? part.slice(0, rest) : part);
    rest -= part.length;
  }
  return taken;
}

function countMedia({ type, data }: ContentNode): number {
  if (type === "images") return data.length;
  return type === "media" || type === "youtube" || type === "x-post" ? 1 : 0;
}

/** Finds what a text holds and what its event says of it. */
function readText(text: string, event: NostrEvent | undefined) {
  const nodes = parseContent(text, PARSERS);
  const parts = sliceInParts(nodes);
  const imetaInfos = event ? getImetaInfosFromEvent(event) : [];
  const infoByUrl = new Map(imetaInfos.toReversed().map((info) => [info.url, info]));
  const imagePlaces = new Map<ContentNode, number>();
  const imageUrls: string[] = [];
  for (const node of parts.flat(2)) {
    if (node.type !== "images") continue;
    imagePlaces.set(node, imageUrls.length);
    imageUrls.push(...node.data);
  }
  const details = {
    pubkey: event?.pubkey,
    imetaInfos,
    imagePlaces,
    images: imageUrls.map((url) => infoByUrl.get(url) ?? { url, ...(event && { pubkey: event.pubkey }) }),
    emojiInfos: getEmojiInfosFromEmojiTags(event?.tags),
    isEmojiOnly: isEmojiOnly(nodes),
  };
  return {
    details,
    parts,
    sliceCount: parts.flat().length,
    mediaCount: nodes.reduce((count, node) => count + countMedia(node), 0),
    lastUrl: nodes.findLast(({ type }) => type === "url")?.data,
  };
}

interface ContentPartProps {
  slices: ContentNode[][];
  details: ContentDetails;
}

/**
 * The first slice comes with its part. Each further one joins it as a whole: at every insertion the browser looks anew for
 * the direction of all that is there.
 */
const ContentPart = memo(function ContentPart({ slices, details }: ContentPartProps) {
  const [first = [], ...further] = slices;
  return (
    <>
      <ContentSlice nodes={first} details={details} />
      {further.map((nodes, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the slices of one text never change places
        <span key={index} className="content-slice">
          <ContentSlice nodes={nodes} details={details} />
        </span>
      ))}
    </>
  );
});

interface PlainContentProps {
  text: string;
  event: NostrEvent | undefined;
  mustLoadMedia: boolean;
}

/** A text without markup, and below it the page that it links to last. */
export function PlainContent({ text, event, mustLoadMedia }: PlainContentProps) {
  const { autoLoadMedia } = useContentPolicy();
  const [isMediaWanted, setIsMediaWanted] = useEntryState(`media of ${event?.id}`, false);
  const read = useReadPart(text);
  const { details, parts, sliceCount, mediaCount, lastUrl } = useMemo(
    () => readText(read, event),
    [read, event],
  );
  const { shownCount, isCut, endsInDots } = useShownSlices(sliceCount);

  const mustLoad = mustLoadMedia || isMediaWanted;
  const isMediaHidden = !mustLoad && !autoLoadMedia;
  const shown = useMemo(
    (): ContentDetails => ({ ...details, mustLoad, isMediaHidden }),
    [details, mustLoad, isMediaHidden],
  );
  const [firstPart = [], ...furtherParts] = takeSlices(parts, shownCount);
  return (
    <>
      <div className={joinClasses("content-plain", details.isEmojiOnly && "content-emoji-only")}>
        <ContentPart slices={firstPart} details={shown} />
        {furtherParts.map((part, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: nor do its parts
          <div key={index} className="content-part">
            <ContentPart slices={part} details={shown} />
          </div>
        ))}
        {endsInDots && "..."}
      </div>
      {isMediaHidden && mediaCount > 0 && (
        <ShowMediaButton count={mediaCount} onClick={() => setIsMediaWanted(true)} />
      )}
      {typeof lastUrl === "string" && !isCut && <WebPreview url={lastUrl} />}
    </>
  );
}
