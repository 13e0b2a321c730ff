/** Types whose data is the matched text. Events and mentions always begin with "nostr:". */
type TextualType =
  | "text"
  | "media"
  | "url"
  | "youtube"
  | "x-post"
  | "invoice"
  | "websocket-url"
  | "event"
  | "mention"
  | "hashtag"
  | "emoji";

/** A piece of what a user wrote. Neighbouring pictures are one piece. */
export type ContentNode = { type: TextualType; data: string } | { type: "images"; data: string[] };

/** A piece while the text is still being cut. */
export interface RawContentNode {
  type: TextualType | "image";
  data: string;
}

/** Every match of a global pattern becomes a node. */
interface ContentRule {
  type: RawContentNode["type"];
  regex: RegExp;
}

/** A rule, or what makes the nodes that stand for a text. */
export type ContentParser = ContentRule | ((text: string) => RawContentNode[]);

/** The NIP-19 code of an event or mention. */
export const getNodeCode = (data: string): string => data.slice(data.indexOf(":") + 1);
